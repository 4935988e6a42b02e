import type { ComponentChildren } from 'preact';
import { useEffect, useRef, useState } from 'preact/hooks';
import type { SignatureReport } from '../bridge/signatures';
import type { OpenDocument } from '../documents/open-document';
import { fieldsOf, holdsValue } from '../forms/fields';
import { StripButton, StripLine } from '../widgets/strip-line';
import { openTab } from '../workspace/places';
import { UnsignedCopyButton } from '../workspace/unsigned-copy-button';
import { checkOf } from './checking';
import { type Finding, isSound, worstDoubt, worstFinding } from './judgement';
import { peopleOf, unawareSigner } from './later';
import { isSigned } from './signed';
import { summaryOf, warningsOf } from './summary';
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
  const { all, listing } = fieldsOf(document);
  const hasClosedForm = !listing.value?.isLeftOpen && all.value.some(({ field }) => holdsValue(field));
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
      <ShortText finding={finding} isWarning={!!reports && warningsOf(peopleOf(reports)).length > 0}>
        {reports && summaryOf(reports, isOwnChange)}
        {failure !== undefined && text().notChecked}
        {!reports && failure === undefined && text().checking}
        {hasClosedForm && finding === 'unchanged' && ` ${text().formIsClosed}`}
      </ShortText>
    </StripLine>
  );
}

/** Two lines, which begin with what matters most; the rest on demand. */
function ShortText(props: { finding?: Finding; isWarning: boolean; children: ComponentChildren }) {
  const { finding, isWarning, children } = props;
  const words = useRef<HTMLSpanElement>(null);
  const [isCut, setCut] = useState(false);
  const [isOpen, setOpen] = useState(false);
  useEffect(() => {
    const element = words.current!;
    const measure = () => setCut(element.scrollHeight > element.clientHeight + 1);
    const resizing = new ResizeObserver(measure);
    resizing.observe(element);
    measure();
    return () => resizing.disconnect();
  }, [children]);
  return (
    <>
      <span ref={words} class={`signature-words ${isOpen || isWarning ? '' : 'two-lines'}`} data-finding={finding}>
        {children}
      </span>
      {(isCut || isOpen) && (
        <button type="button" class="signature-more" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {isOpen ? text().less : text().more}
        </button>
      )}
    </>
  );
}

/** Green is for a signer whose name somebody vouches for, and who signed all that is there. */
function lookOf(
  finding: Finding | undefined,
  reports: readonly SignatureReport[] | undefined,
  failure: unknown,
) {
  if (failure !== undefined) return { kind: 'warning' as const };
  if (!finding) return { icon: 'signature' as const };
  const doubt = isSound(finding) && worstDoubt(reports!);
  const isLess = isSound(finding) && (finding !== 'unchanged' || !!unawareSigner(reports!));
  const isNameless = doubt === 'unverified' || doubt === 'exchangeable';
  if (isNameless || (!doubt && isLess)) return { icon: 'signature' as const };
  return { kind: doubt ? ('warning' as const) : kinds[finding] };
}
