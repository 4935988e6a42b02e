import type { SignatureReport } from '../bridge/signatures';
import type { OpenDocument } from '../documents/open-document';
import { fieldsOf, holdsValue } from '../forms/fields';
import { StripButton, StripLine } from '../widgets/strip-line';
import { openTab } from '../workspace/places';
import { UnsignedCopyButton } from '../workspace/unsigned-copy-button';
import { checkOf } from './checking';
import {
  type Finding,
  coveringOf,
  doubtOf,
  isDocumentTimestamp,
  isSound,
  laterPagesOf,
  pageNumbers,
  signaturesWith,
  signerOf,
  worstDoubt,
  worstFinding,
} from './judgement';
import { firstSigner, laterSigners, nameOf } from './later-signers';
import { quoted } from './names';
import { isSigned } from './signed';
import { text } from './texts';
import './signatures.css';

const kinds = {
  unchanged: 'good',
  commented: undefined,
  filled: undefined,
  unclear: 'warning',
  changed: 'danger',
  broken: 'danger',
} as const;

/** What all signatures together say: whether the document is still the one that was signed. */
export function SignatureLine({ document }: { document: OpenDocument }) {
  if (!isSigned(document)) return null;
  const check = checkOf(document);
  const hasForm = fieldsOf(document).all.value.some(({ field }) => holdsValue(field));
  const reports = check.reports.value;
  const failure = check.failure.value;
  const finding = reports && worstFinding(reports);
  const isOwnChange = check.isChangedByDrawings.value;
  // Others have changed it: nobody should go on working with that.
  const isForged = !isOwnChange && (finding === 'changed' || finding === 'broken');
  return (
    <StripLine
      {...lookOf(finding, reports, failure)}
      testId="signed"
      buttons={
        <>
          {openTab.value !== 'signatures' && (
            <StripButton
              icon="list"
              words={text().signatures}
              testId="show-signatures"
              onClick={() => check.open()}
            />
          )}
          {!isForged && <UnsignedCopyButton document={document} />}
        </>
      }
    >
      <span data-finding={finding}>
        {reports && finding && (
          <Summary finding={finding} reports={reports} />
        )}
        {isOwnChange && ` ${text().isDrawnOn}`}
        {isForged && ` ${text().doNotRely(text().names(signaturesWith(finding!, reports!).map(nameOf)))}`}
        {failure !== undefined && text().notChecked}
        {!reports && failure === undefined && text().checking}
        {hasForm && ` ${text().formIsClosed}`}
      </span>
    </StripLine>
  );
}

/** Green is for a signer whose name somebody vouches for. */
function lookOf(
  finding: Finding | undefined,
  reports: readonly SignatureReport[] | undefined,
  failure: unknown,
) {
  if (failure !== undefined) return { kind: 'warning' as const };
  if (!finding) return { icon: 'signature' as const };
  const doubt = isSound(finding) && worstDoubt(reports!);
  const isLess = isSound(finding) && (finding !== 'unchanged' || isTouched(reports!));
  if (doubt === 'unverified' || (!doubt && isLess)) return { icon: 'signature' as const };
  return { kind: doubt ? ('warning' as const) : kinds[finding] };
}

/** Something new can be read together with what was signed. */
const isTouched = (reports: readonly SignatureReport[]) =>
  reports.some((report) => report.touchedLater.length > 0);

/** Long names are cut short, so that the finding itself is always seen. */
function Summary({ finding, reports }: {
  finding: Finding;
  reports: readonly SignatureReport[];
}) {
  const first = firstSigner(reports);
  const later = isSound(finding) ? laterSigners(first, reports) : [];
  const found = later.length > 0 ? [first!] : signaturesWith(finding, reports);
  const signers = text().names(
    found.map((report) =>
      isDocumentTimestamp(report) ? text().server(quoted(signerOf(report))) : nameOf(report),
    ),
  );
  const doubt = isSound(finding) && worstDoubt(reports);
  const doubtful = [...found, ...later].filter((report) => doubtOf(report) === doubt).map(nameOf);
  const covering = finding === 'changed' && coveringOf(reports, reports);
  const fields = finding === 'filled' && reports.flatMap((report) => report.fieldsFilledLater);
  const pages = isSound(finding) && laterPagesOf(reports);
  const marked = pageNumbers(reports.flatMap((report) => report.laterPlaces));
  const isOnlySigned = finding === 'unchanged' && later.length > 0;
  const summary = isOnlySigned ? text().signedBy : text().summaries[finding];
  if (!signers) return <>{summary('')}</>;
  const placeholder = '\n';
  const [before, after] = summary(placeholder).split(placeholder) as [string, string];
  // A full stop goes with the names where these are cut short.
  const stop = after.startsWith('.') ? '.' : '';
  return (
    <>
      {before}
      <span class="signers" title={signers}>
        {signers + stop}
      </span>
      {after.slice(stop.length)}
      {fields && ` ${text().theseFields([...new Set(fields)].map(quoted))}`}
      {later.length > 0 && ` ${text().alsoSigned(later.map(nameOf))}`}
      {isSound(finding) && marked.length > 0 && ` ${text().isMarked(marked)}`}
      {pages && ` ${text().lookAt(pages)}`}
      {covering && ` ${text().isCovered(covering.name, covering.page)}`}
      {isOnlySigned && !isTouched(reports) && ` ${text().otherwiseUnchanged}`}
      {doubt && ` ${text().doubts[doubt](doubtful, doubtful.length === found.length + later.length)}`}
    </>
  );
}
