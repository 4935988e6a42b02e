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
  isDocumentTimestamp,
  isSound,
  laterPagesOf,
  signaturesWith,
  signerOf,
  worstDoubt,
  worstFinding,
} from './judgement';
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
          <UnsignedCopyButton document={document} />
        </>
      }
    >
      <span data-finding={finding}>
        {reports && finding && <Summary finding={finding} reports={reports} />}
        {check.isChangedByDrawings.value && ` ${text().isDrawnOn}`}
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
  if (doubt === 'unverified' || (!doubt && finding !== 'unchanged' && isSound(finding))) return { icon: 'signature' as const };
  return { kind: doubt ? ('warning' as const) : kinds[finding] };
}

/** Long names are cut short, so that the finding itself is always seen. */
function Summary({ finding, reports }: { finding: Finding; reports: readonly SignatureReport[] }) {
  const found = signaturesWith(finding, reports);
  const signers = text().names(
    found.map((report) =>
      isDocumentTimestamp(report) ? text().server(signerOf(report)) : signerOf(report),
    ),
  );
  const doubt = isSound(finding) && worstDoubt(reports);
  const covering = finding === 'changed' && coveringOf(reports, reports);
  const fields = finding === 'filled' && found.flatMap((report) => report.fieldsFilledLater);
  const pages = isSound(finding) && laterPagesOf(reports);
  const summary = text().summaries[finding];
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
      {fields && ` ${text().theseFields([...new Set(fields)])}`}
      {pages && ` ${text().lookAt(pages)}`}
      {covering && ` ${text().isCovered(covering.name, covering.page)}`}
      {doubt && ` ${text().doubts[doubt](found.length)}`}
    </>
  );
}
