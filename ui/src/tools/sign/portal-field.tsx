import { useEffect, useRef } from 'preact/hooks';
import { failureText } from '../../bridge/failure-text';
import type { PreflightCheck, SigningProfile } from '../../bridge/portals';
import type { OpenDocument } from '../../documents/open-document';
import type { Placement } from '../../signatures/asked-place';
import { Button } from '../../widgets/button';
import { CheckField, ChoiceField, RadioField, bind } from '../../widgets/field';
import { Icon } from '../../widgets/icon';
import { attempt } from '../../widgets/notices';
import type { Choice } from './certificates';
import { type PortalPlan, portalPlanOf } from './portal-plan';
import { text } from './portal-texts';
import './portal.css';

interface PortalFieldProps {
  document: OpenDocument;
  choice?: Choice;
  placement?: Placement;
}

const profiles: SigningProfile[] = ['standard', 'ceop', 'apr', 'euprava'];

/** For whom the document is signed. Portals refuse much, so that is found out before. */
export function PortalField({ document, choice, placement }: PortalFieldProps) {
  const plan = portalPlanOf(document);
  const { profile, isLastSigner, obstacle } = plan;
  return (
    <>
      <ChoiceField
        label={text().purpose}
        choices={profiles.map((value) => ({ value, label: text().purposes[value] }))}
        value={profile.value}
        testId="signing-purpose"
        onChange={(value) => plan.choose(value)}
      />
      {obstacle.value !== undefined && (
        <p class="failure" data-testid="portal-obstacle">
          {text().noPortals} {failureText(obstacle.value)}
        </p>
      )}
      {profile.value === 'apr' && obstacle.value === undefined && (
        <RadioField
          label={text().others}
          choices={[
            { value: 'last', label: text().isLast, hint: text().isLastHint },
            { value: 'between', label: text().othersFollow },
          ]}
          value={isLastSigner.value ? 'last' : 'between'}
          onChange={(value) => (isLastSigner.value = value === 'last')}
        />
      )}
      {profile.value !== 'standard' && obstacle.value === undefined && (
        <Checks plan={plan} choice={choice} placement={placement} />
      )}
    </>
  );
}

function Checks({ plan, choice, placement }: Omit<PortalFieldProps, 'document'> & { plan: PortalPlan }) {
  const found = plan.found(choice, placement);
  const isChecking = plan.isChecking.value;
  const checks = found?.checks.filter(({ status }) => status !== 'notApplicable');
  const looksScanned = found?.checks.some(
    ({ code, status, basis }) => code === 'document.text' && (status === 'fail' || basis === 'userAttestation'),
  );
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // The list is longer than the room for it, and what is missing may stand at its end.
    const missing = element.current!.querySelector('li:not([data-status="pass"])');
    missing?.scrollIntoView({ block: 'nearest' });
  }, [found]);
  return (
    <div ref={element} class="field portal-checks" data-testid="portal-checks">
      <span class="field-label">{text().checks}</span>
      <Button
        kind="outlined"
        disabled={!choice || isChecking}
        testId="check-for-portal"
        onClick={() => void attempt(plan, () => plan.check(choice!, placement))}
      >
        {isChecking ? text().checking : found ? text().checkAgain : text().check}
      </Button>
      {checks && (
        <ul>
          {checks.map((check) => (
            <Check key={check.code} check={check} />
          ))}
        </ul>
      )}
      {(looksScanned || plan.isDigitised.value) && (
        <CheckField label={text().isDigitised} {...bind(plan.isDigitised)} />
      )}
    </div>
  );
}

function Check({ check: { code, status } }: { check: PreflightCheck }) {
  const codes: Partial<Record<string, { passed: string; failed: string }>> = text().codes;
  const words = codes[code] ?? { passed: code, failed: code };
  return (
    <li data-status={status}>
      <Icon name={status === 'pass' ? 'check' : 'warning'} />
      <span>
        {status === 'fail' ? words.failed : words.passed}
        {status === 'indeterminate' && '?'}
        {status === 'indeterminate' && <span class="field-hint">{text().notDetermined}</span>}
      </span>
    </li>
  );
}

/** What is still to be done before the document can be signed for its portal. */
export function portalMisses({ document, choice, placement }: PortalFieldProps) {
  const plan = portalPlanOf(document);
  if (plan.profile.value === 'standard') return undefined;
  if (plan.obstacle.value !== undefined) return text().noPortals;
  const found = plan.found(choice, placement);
  if (!found) return text().checkFirst;
  return found.isReady ? undefined : text().notReady;
}
