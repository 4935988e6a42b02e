import { computed, signal } from '@preact/signals';
import * as commands from '../../bridge/certificates';
import type { CertificateInfo } from '../../bridge/certificates';
import { fileName } from '../../documents/file-names';
import { text } from './texts';

type Source = 'file' | 'system' | 'card';

/** One that people can choose to sign with. */
export interface Choice {
  /** The same in every session. */
  key: string;
  source: Source;
  /** The file or the card. */
  place: string;
  /** Not known of a file whose password was not given yet. */
  info?: CertificateInfo;
  isAvailable: boolean;
  /** Makes it ready for one signature. */
  load(): Promise<CertificateInfo>;
}

/** After the signature. One from a file stays loaded, so that its password is asked for once. */
export function letGo({ source }: Choice, { id }: CertificateInfo) {
  if (source !== 'file') void commands.unloadCertificate({ certificateId: id }).catch(() => {});
}

export function nameOf({ info, place }: Choice) {
  return info ? info.subjectCommonName || info.subject : place;
}

/** Certificates without a stated use are good for every one. */
export function isForSigning({ keyUsage }: CertificateInfo) {
  const uses = ['Digital Signature', 'Non-Repudiation'];
  return keyUsage.length === 0 || keyUsage.some((use) => uses.includes(use));
}

function isInTime({ isExpired, isNotYetValid }: CertificateInfo) {
  return !isExpired && !isNotYetValid;
}

const rankOf = ({ info, isAvailable }: Choice) => {
  if (!info) return 1;
  return isAvailable && isForSigning(info) && isInTime(info) ? 0 : 2;
};

/** Those for signing first. */
function inOrder(choices: readonly Choice[]) {
  return [...choices].sort((a, b) => rankOf(a) - rankOf(b) || nameOf(a).localeCompare(nameOf(b)));
}

const files = signal<readonly Choice[]>([]);
const system = signal<readonly Choice[]>([]);
const cards = signal<readonly Choice[]>([]);

/** In the order in which they are found: none moves that people are about to click. */
export const choices = computed(() => [files, system, cards].flatMap(({ value }) => inOrder(value)));

/** Whether the system and cards are being looked through, and what went wrong with these. */
export const isLooking = signal(false);
export const cardFailure = signal<unknown>(undefined);

const chosenKey = signal(localStorage.getItem('signing-certificate') ?? undefined);
export const chosen = computed(() => choices.value.find(({ key }) => key === chosenKey.value));

export function choose({ key }: Choice) {
  chosenKey.value = key;
  localStorage.setItem('signing-certificate', key);
}

const filePrefix = 'file:';

function fileChoice(path: string, info?: CertificateInfo): Choice {
  return {
    key: filePrefix + path,
    source: 'file',
    place: fileName(path),
    info,
    isAvailable: info !== undefined,
    load: async () => info!,
  };
}

export function pathOf({ key }: Choice) {
  return key.slice(filePrefix.length);
}

/** Fails with a wrong password. */
export async function addFile(path: string, password: string) {
  const choice = fileChoice(path, await commands.loadCertificate({ path, password }));
  files.value = [...files.value.filter(({ key }) => key !== choice.key), choice];
  choose(choice);
}

if (chosenKey.value?.startsWith(filePrefix)) {
  files.value = [fileChoice(chosenKey.value.slice(filePrefix.length))];
}

async function findInSystem(): Promise<Choice[]> {
  const found = await commands.listSystemCertificates();
  return found.map(({ certificateId, details, isAvailable }) => ({
    key: `system:${certificateId}`,
    source: 'system',
    place: '',
    info: details,
    isAvailable,
    load: () => commands.loadSystemCertificate({ certificateId }),
  }));
}

async function findOnCards(): Promise<Choice[]> {
  const found = await commands.listCardCertificates();
  return found.map(({ tokenLabel, details }) => ({
    key: `card:${details.sha256Fingerprint}`,
    source: 'card',
    place: tokenLabel,
    info: details,
    isAvailable: true,
    load: () => loadFromCard(details.sha256Fingerprint),
  }));
}

/**
 * Cards are changed and moved between readers while people think, and those of one issuer all call
 * their certificates the same: only the fingerprint tells which one was chosen.
 */
async function loadFromCard(fingerprint: string) {
  const found = await commands.listCardCertificates();
  const here = found.find(({ details }) => details.sha256Fingerprint === fingerprint);
  if (!here) throw new Error(text().remedies.CardGone);
  const loaded = await commands.loadCardCertificate({ slotId: here.slotId, certId: here.certId });
  if (loaded.sha256Fingerprint === fingerprint) return loaded;
  await commands.unloadCertificate({ certificateId: loaded.id });
  throw new Error(text().remedies.CardGone);
}

/** Looks for certificates in the system and on cards; files can be chosen meanwhile. */
export async function look() {
  if (isLooking.peek()) return;
  isLooking.value = true;
  cardFailure.value = undefined;
  const onCards = findOnCards().catch((failure) => {
    cardFailure.value = failure;
    return [];
  });
  system.value = await findInSystem().catch(() => []);
  cards.value = await onCards;
  isLooking.value = false;
}
