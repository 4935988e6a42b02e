import { computed } from '@preact/signals';
import type { BoxLanguage } from '../../bridge/signatures';
import type { OpenDocument } from '../../documents/open-document';
import { language } from '../../language/language';
import { lastChoices } from '../../widgets/last-choices';
import { chosen } from './certificates';

/** What people enter once and mean for every signature, but for the reason: see `beginFor`. */
export interface Settings {
  isVisible: boolean;
  /** Empty: the one in the certificate. */
  name: string;
  reason: string;
  place: string;
  contact: string;
  /** None until one is chosen: see `boxLanguage`. */
  language?: BoxLanguage;
  hasTimestamp: boolean;
  timestampServer: string;
  hasLongTermData: boolean;
}

export const { choices: settings, change } = lastChoices<Settings>('signing', () => ({
  isVisible: true,
  name: '',
  reason: '',
  place: '',
  contact: '',
  hasTimestamp: false,
  timestampServer: '',
  hasLongTermData: true,
}));

let signed: OpenDocument | undefined;

/** The reason for signing another document is none for this one. */
export function beginFor(document: OpenDocument) {
  if (document !== signed) change({ reason: '' });
  signed = document;
}

/** Of the words in the box: that of the window, as long as people choose no other. */
export const boxLanguage = computed(
  () => settings.value.language ?? (language.value === 'sr' ? 'sr-Latn' : 'en'),
);

/**
 * The chosen certificate's owner. Some issuers add a personal number to the name: that is not for every
 * reader of a page, and seldom has room in the box. The certificate itself keeps it.
 */
export const ownerName = computed(
  () => chosen.value?.info?.subjectCommonName?.replace(/\s+[\d-]{8,}$/, '') ?? '',
);

/** Who is named in the box. */
export const shownName = computed(() => settings.value.name.trim() || ownerName.value);
