import { useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import type { OpenDocument } from '../../documents/open-document';
import { fileName } from '../../documents/file-names';
import { useDrawingTool } from '../../drawings/draw-tool';
import { fieldsOf } from '../../forms/fields';
import { type Placement, askedPlace } from '../../signatures/asked-place';
import { isSigned } from '../../signatures/signed';
import { textOf } from '../../text/page-texts';
import { overlaps } from '../../viewer/places';
import { currentViewer } from '../../viewer/viewer-view';
import { useAnswer } from '../../widgets/answer';
import { Button } from '../../widgets/button';
import { CheckField, ChoiceField, RadioField, TextField, bindOne } from '../../widgets/field';
import { Icon } from '../../widgets/icon';
import { attempt, notifyFailure } from '../../widgets/notices';
import { CertificateList } from './certificate-list';
import { chosen } from './certificates';
import { concernsOf, lacksServer, whyNotSigned } from './concerns';
import { PortalField, portalMisses } from './portal-field';
import { type Settings, beginFor, boxLanguage, change, ownerName, settings } from './settings';
import { signInto } from './sign-dialog';
import { type Place, drawBoxes, freeBox, putInto, showBox, usualBox } from './signature-frame';
import { type SignatureResult, lastResult } from './signing';
import { text } from './texts';
import './sign.css';

export function SignPanel({ document }: { document: OpenDocument }) {
  const result = lastResult.value;
  const obstacle = whyNotSigned(document);
  const isAsked = askedPlace.value?.document === document;
  useEffect(() => {
    // Whoever clicks where the next one is to sign is done with the last signature.
    if (isAsked) lastResult.value = undefined;
  }, [isAsked]);
  if (result?.document === document) return <Result result={result} />;
  if (obstacle) return <p class="failure">{obstacle}</p>;
  return <SignForm document={document} />;
}

function Result({ result }: { result: SignatureResult }) {
  const { outputPath, ltvEmbedded, wantedLongTermData } = result;
  const missing = result.ltvMissing.map(({ data, certificate }) => text().missing[data](certificate));
  const show = () => window.orvan.shell.revealInFolder(outputPath).catch(notifyFailure);
  return (
    <div class="sign-result outcome in-column" data-testid="sign-result">
      <p>
        <Icon name="check" />
        <strong>{text().signed(fileName(outputPath))}</strong>
      </p>
      <p>{text()[timestampOf(result)]}</p>
      <p>{ltvEmbedded ? text().hasData : wantedLongTermData && missing.length ? text().missesData(missing) : text().noData}</p>
      <Button kind="outlined" onClick={() => void show()}>
        {text().showInFolder}
      </Button>
      <Button kind="outlined" onClick={() => (lastResult.value = undefined)}>
        {text().signAgain}
      </Button>
    </div>
  );
}

function timestampOf({ timestamped, timestampQualified, wantedTimestamp }: SignatureResult) {
  if (timestamped) return timestampQualified ? 'isProven' : 'hasTimestamp';
  return wantedTimestamp ? 'missesTimestamp' : 'noTimestamp';
}

function SignForm({ document }: { document: OpenDocument }) {
  useLayoutEffect(() => beginFor(document), [document]);
  const place: Place = useSignal(undefined);
  const asked = askedPlace.value;
  useEffect(() => {
    if (asked?.document !== document) return;
    askedPlace.value = undefined;
    change({ isVisible: true });
    putInto(document, place, asked.placement).catch(notifyFailure);
  }, [asked]);
  const { isVisible } = settings.value;
  const choice = chosen.value?.info && chosen.value.isAvailable ? chosen.value : undefined;
  const covered = useAnswer(() => place.value && coveredWord(document, place.value), [place.value]);
  const isPlaced = document.pages.value.some(({ id }) => id === place.value?.page.id);
  const plan = { document, choice, placement: isVisible ? place.value : undefined };
  const misses =
    (!choice && text().chooseFirst) ||
    (isVisible && !isPlaced && text().drawFirst) ||
    (isVisible && covered && text().covers(covered)) ||
    (lacksServer(choice!, settings.value) && text().serverFirst) ||
    portalMisses(plan);

  return (
    <>
      <CertificateList />
      <PictureOnly />
      <RadioField
        label={text().box}
        choices={[
          { value: 'visible', label: text().visible },
          { value: 'invisible', label: text().invisible, hint: text().invisibleHint },
        ]}
        value={isVisible ? 'visible' : 'invisible'}
        onChange={(value) => change({ isVisible: value === 'visible' })}
      />
      {isVisible && <BoxField document={document} place={place} />}
      <Words />
      <Proofs />
      <PortalField {...plan} />
      {choice &&
        concernsOf(document, choice).map((concern) => (
          <p key={concern} class="concern">
            {concern}
          </p>
        ))}
      <div class="tool-panel-end">
        {misses && <p class="quiet" role="status">{misses}</p>}
        <Button
          kind="primary"
          icon="signature"
          disabled={Boolean(misses)}
          testId="sign"
          onClick={() =>
            void attempt(signInto, () =>
              signInto(document, choice!, isVisible ? place.value : undefined),
            )
          }
        >
          {text().signNow}
        </Button>
      </div>
    </>
  );
}

/** Many look here for it, and have no certificate. */
function PictureOnly() {
  return (
    <div class="field">
      <span class="field-label">{text().withoutCertificate}</span>
      <Button
        kind="outlined"
        icon="signature"
        testId="signature-picture"
        onClick={() => void attempt(useDrawingTool, () => useDrawingTool('signature', 'button'))}
      >
        {text().pictureOnly}
      </Button>
    </div>
  );
}

function BoxField({ document, place }: { document: OpenDocument; place: Place }) {
  const isDrawing = useSignal(true);
  const dropped = useRef<Placement | undefined>(undefined);
  useEffect(() => showBox(document, place), [document]);
  useEffect(() => {
    if (!isDrawing.value) return;
    return drawBoxes(document, place, () => {
      isDrawing.value = false;
      dropped.current = place.value;
      place.value = undefined;
    });
  }, [isDrawing.value]);

  const index = document.currentPage.value;
  const page = document.pages.value[index]!;
  const fullPage = useAnswer(async () => {
    const free = await freeBox(document, page);
    return free ? undefined : page.look;
  }, [page.look]);
  const isFull = fullPage === page.look;
  const number = document.indexOf(place.value?.page) + 1;
  const putHere = async () => {
    isDrawing.value = true;
    // One that is here already was put there with care, and Escape is soon pressed once too often.
    const known = place.value ?? dropped.current;
    const isKnown = known?.page.id === page.id;
    const box = isKnown ? known : usualBox(page);
    place.value = box;
    currentViewer.value?.reveal(index, box.rect);
    // The arrow keys go on from here.
    window.document.querySelector<HTMLElement>('.area-frame')?.focus({ preventScroll: true });
    if (isKnown) return;
    // The page has to be looked at first. Whoever has moved the box meanwhile knows better.
    const free = await freeBox(document, page);
    if (!free || place.value !== box) return;
    place.value = free;
    currentViewer.value?.reveal(index, free.rect);
  };
  return (
    <div class="sign-box in-column">
      <Button kind="outlined" testId="put-box" onClick={() => void attempt(freeBox, putHere)}>
        {text().putHere(index + 1)}
      </Button>
      <div class="sign-box-hints">
        <p class={isFull ? 'is-off' : 'quiet'}>
          {number ? text().placed(number) : text().drawHint}
        </p>
        <p class={isFull ? 'concern' : 'is-off'}>{text().isFull(index + 1)}</p>
      </div>
    </div>
  );
}

const bindSetting = <Name extends keyof Settings>(name: Name) => bindOne(settings.value, change, name);

function Words() {
  const { isVisible } = settings.value;
  return (
    <>
      {isVisible && (
        <TextField label={text().name} placeholder={ownerName.value} {...bindSetting('name')} />
      )}
      <TextField label={text().reason} {...bindSetting('reason')} />
      <TextField label={text().place} {...bindSetting('place')} />
      <TextField label={text().contact} {...bindSetting('contact')} />
      {isVisible && (
        <ChoiceField
          label={text().language}
          choices={[
            { value: 'en', label: 'English' },
            { value: 'sr-Latn', label: 'Srpski' },
            { value: 'sr-Cyrl', label: 'Српски' },
          ]}
          value={boxLanguage.value}
          onChange={(value) => change({ language: value })}
        />
      )}
    </>
  );
}

/** What others can check the signature by. */
function Proofs() {
  return (
    <div class="field">
      <span class="field-label">{text().proofs}</span>
      <CheckField label={text().timestamp} {...bindSetting('hasTimestamp')} />
      {settings.value.hasTimestamp && (
        <TextField
          label={text().server}
          placeholder="https://"
          {...bindSetting('timestampServer')}
        />
      )}
      <CheckField label={text().longTermData} {...bindSetting('hasLongTermData')} />
    </div>
  );
}

/** A word that others have signed and the box would hide, for which no signature is made there. */
async function coveredWord(document: OpenDocument, { page, rect }: Placement) {
  if (!isSigned(document)) return '';
  // Whoever has put a field there wants it to be filled.
  const isAsked = fieldsOf(document)
    .onPage(page)
    .some(({ field, rect: place }) => field.kind === 'signature' && overlaps(place, rect));
  const words = isAsked ? '' : ((await textOf(document, page))?.within(rect) ?? '');
  // People sign on lines, which are often typed. Of many words, the longest is found most easily.
  const found = words.match(/[\p{L}\p{N}][\p{L}\p{N}.,-]*/gu) ?? [];
  return found.reduce((longest, word) => (word.length > longest.length ? word : longest), '');
}
