import { useEffect, useRef } from 'preact/hooks';
import { failureText } from '../bridge/failure-text';
import type { SignatureReport } from '../bridge/signatures';
import type { OpenDocument } from '../documents/open-document';
import { formatPdfDate, formatTime } from '../language/pdf-date';
import { Button } from '../widgets/button';
import { Facts } from '../widgets/facts';
import { Icon } from '../widgets/icon';
import { showTool } from '../workspace/use-tool';
import { checkOf } from './checking';
import {
  coveringOf,
  doubtOf,
  findingOf,
  isDocumentTimestamp,
  isSound,
  pageNumbers,
  signerOf,
} from './judgement';
import { hasNamesake, laterSigners, nameOf } from './later';
import { quoted, seenText } from './names';
import { isSigned } from './signed';
import { text } from './texts';
import './signatures.css';

export function SignaturesPanel({ document }: { document: OpenDocument }) {
  if (!isSigned(document)) return <Unsigned />;
  const check = checkOf(document);
  const failure = check.failure.value;
  return (
    <div class="signatures" data-testid="signatures">
      {check.reports.value?.map((report, index) => (
        <Signature key={index} document={document} report={report} />
      ))}
      {check.reports.value?.length === 0 && <p class="failure">{text().unreadable}</p>}
      {!check.reports.value && failure === undefined && <p class="quiet">{text().checking}</p>}
      {failure !== undefined && <p class="failure">{failureText(failure)}</p>}
      <Button kind="outlined" onClick={() => void check.again()}>
        {text().checkAgain}
      </Button>
    </div>
  );
}

function Unsigned() {
  return (
    <div class="signatures">
      <p class="quiet">{text().none}</p>
      <Button kind="primary" icon="signature" testId="sign-now" onClick={() => showTool('sign')}>
        {text().signNow}
      </Button>
    </div>
  );
}

function Signature({ document, report }: { document: OpenDocument; report: SignatureReport }) {
  const check = checkOf(document);
  const finding = findingOf(report);
  const isLast = check.reports.value?.at(-1) === report;
  const isChosen = check.chosen.value === report.fieldName;
  const element = useRef<HTMLElement>(null);
  useEffect(() => {
    if (isChosen) element.current!.scrollIntoView({ block: 'nearest' });
  }, [isChosen]);
  const isTimestamp = isDocumentTimestamp(report);
  const doubt = doubtOf(report);
  const obstacle = finding === 'unclear' && report.obstacle;
  const reports = check.reports.value ?? [];
  const covering = coveringOf([report], reports);
  const hasBox = check.boxes.value.some(({ fieldName }) => fieldName === report.fieldName);
  const later = isSound(finding) ? laterThan(report, reports) : [];
  return (
    <article ref={element} class="card signature" data-finding={finding} aria-current={isChosen}>
      <button
        type="button"
        title={hasBox ? text().showOnPage : text().isInvisible}
        onClick={() => check.show(report.fieldName)}
      >
        <Icon name={isSound(finding) ? 'signature' : 'warning'} />
        <span>
          <strong>
            {isTimestamp ? text().timestampBy(signerOf(report)) : signerOf(report) || text().nameless}
          </strong>
          <span class="finding">{text().findings[finding]}</span>
        </span>
      </button>
      <Facts
        facts={[
            [
            text().why,
            covering
              ? text().isCovered(covering.name, covering.page)
              : obstacle && text().obstacles[obstacle],
          ],
          [text().later, later.join(' ')],
          [text().issuer, hasNamesake(report, reports) && quoted(report.issuerName)],
          [text().identity, !isTimestamp && text().identities[doubt ?? 'verified']],
          [text().time, timeOf(report)],
          [text().reason, seenText(report.reason ?? '')],
          [text().place, seenText(report.location ?? '')],
          [text().covers, coverageOf(report, isLast)],
          [text().qualified, !isTimestamp && text().qualification(qualificationOf(report))],
        ]}
      />
      <details>
        <summary>{text().details}</summary>
        <Facts
          facts={[
            [text().certificate, seenText(report.signerSubject)],
            [text().issuer, seenText(report.signerIssuer)],
            [text().approvedAs, report.serviceStatus === 'granted' && report.serviceIdentity],
            [text().kind, isTimestamp ? text().documentTimestamp : report.padesLevel],
            [text().field, seenText(report.fieldName)],
            [text().limits, limitsOf(report)],
            // They only know that no list of trusted issuers was given to the check itself.
            [text().findingsOfCheck, report.qualifiedStatus !== 'qualified' && report.message],
          ]}
        />
      </details>
    </article>
  );
}

/** Who signed after this one, and what came with no signature. */
function laterThan(report: SignatureReport, reports: readonly SignatureReport[]) {
  const pagesOf = (field: string) =>
    pageNumbers(report.laterPlaces.flatMap(({ fieldName, page }) => (fieldName === field ? page : [])));
  const unsigned = pagesOf('');
  return [
    ...laterSigners(report, reports).map((signer) =>
      text().signedLater(nameOf(signer, reports), pagesOf(signer.fieldName)),
    ),
    ...(unsigned.length > 0 ? [text().addedLater(unsigned)] : []),
  ];
}

/** Nobody knows whether a signature holds that cannot be checked. */
function qualificationOf(report: SignatureReport) {
  return findingOf(report) === 'unclear' && report.obstacle
    ? 'integrityUnknown'
    : report.qualifiedMessageKey;
}

function coverageOf(report: SignatureReport, isLast: boolean) {
  const { coversWholeDocument } = report;
  const finding = findingOf(report);
  // Its place in the file says nothing where what it stands for was moved or replaced.
  if (finding === 'broken' || (finding === 'changed' && coversWholeDocument)) return undefined;
  if (!coversWholeDocument) return text().earlierVersion;
  const isWhole = isLast && report.laterPlaces.length + report.laterAdditions.length === 0;
  return isWhole ? text().wholeDocument : text().wholeBeforeOthers;
}

/** Anybody can add a time-stamp to what others have signed, with any time: only a proven one counts. */
function timeOf(report: SignatureReport) {
  const stamped = report.timestamp && formatTime(Date.parse(report.timestamp));
  if (stamped && report.validationTimeBasis === 'trustedTimestamp') return text().provenTime(stamped);
  const claimed = formatPdfDate(report.signingTime);
  if (claimed) return text().claimedTime(claimed);
  return stamped && text().stampedTime(stamped);
}

function limitsOf({ docMdpCertified, fieldLocked }: SignatureReport) {
  const limits = [docMdpCertified && text().certified, fieldLocked && text().locked];
  return limits.filter(Boolean).join(' ');
}
