/*
 * Shows what was entered in the earlier steps, takes the emergency details and places the order.
 * The order itself belongs to the wizard: this step calls order.place and draws busy, locked and
 * problem states from the same object. When the wizard passes the line back in, the summary gives
 * way to a confirmation.
 */
import './reviewProvisionStep.css'
import { Button } from 'antd'

import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { E911Row } from '#renderer/lines/add/NewLineFields.tsx'
import { callerIdPreview } from '#renderer/onboarding/number/numberRules.ts'
import { OrderProblem } from '#renderer/onboarding/number/OrderProblem.tsx'
import type { NumberOrder } from '#renderer/onboarding/number/useNumberOrder.ts'
import { formatPhone, isTollFreeE164 } from '#shared/clients/phone.ts'
import type { NewLine } from '#shared/lines/lines.ts'
import { Hint } from '#ui/Hint.tsx'
import {
  BuildingIcon,
  CheckCircleIcon,
  ContactCardIcon,
  MessageIcon,
  PersonIcon,
  PersonPlusIcon,
  PhoneIcon,
  TagIcon,
  TeamIcon,
} from '#ui/icons/icons.ts'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { StepHead } from './WizardFrame.tsx'
import type { WizardFields } from './wizardSteps.ts'

/**
 * Spread into the icons of the summary so that they share one size.
 */
const ICON = { size: 18 }

export interface ReviewProvisionStepProps {
  /** The line, once it is there. */
  line: NewLine | null
  /**
   * Null while no number is selected. The order button is then disabled.
   */
  number: string | null
  fields: WizardFields
  legalName: string
  order: NumberOrder
  onGoToSearch: () => void
}

export function ReviewProvisionStep(props: ReviewProvisionStepProps) {
  const { line, number, fields, legalName, order, onGoToSearch } = props
  const { displayName, people } = fields
  // The empty list stands in until the users are loaded. The hook has to stay above the early
  // return below, since React needs the same hooks in the same order at each render.
  const { data: users = [] } = usePracticeUsers()
  if (line) return <Provisioned line={line} name={displayName} />

  const nameOf = (userId: string | null) => {
    const user = users.find(({ user_id }) => user_id === userId)
    return user?.name || user?.email.split('@')[0]
  }
  const { busy } = order
  // Both kinds of number show the same price, but a toll-free one also names the waiting time.
  const price = isTollFreeE164(number) ? '$19.50 once, 1–2 weeks' : '$19.50 once'

  // Disabling the fieldset disables the form controls inside it, so the emergency details can't
  // change while the order is locked. The order button checks the number and the trimmed name once
  // more, and its click handler tests the number again because order.place is given one that isn't
  // null.
  return (
    <>
      <StepHead title="Review & Provision">Confirm your line details before activating.</StepHead>
      <SettingsSection>
        <SettingsRow icon={<PhoneIcon {...ICON} />} label="Number" value={formatPhone(number)} />
        <SettingsRow icon={<TagIcon {...ICON} />} label="Display name" value={displayName} />
        <SettingsRow icon={<ContactCardIcon {...ICON} />} label="Caller ID" value={callerIdPreview(displayName)} />
        <SettingsRow icon={<BuildingIcon {...ICON} />} label="Business" value={legalName} />
        <SettingsRow icon={<PersonIcon {...ICON} />} label="Owner" value={nameOf(people.owner) || 'Not assigned'} />
        {people.others.length > 0 && (
          <SettingsRow
            icon={<TeamIcon {...ICON} />}
            label="Members"
            value={people.others.map((userId) => nameOf(userId) || userId).join(', ')}
          />
        )}
        {people.addSelf && <SettingsRow icon={<PersonPlusIcon {...ICON} />} label="You" value="Added to this line" />}
        <SettingsRow
          icon={<MessageIcon {...ICON} />}
          label="SMS status"
          value={<span className="kivo-review-provision-step__accent">Set up later from Lines ({price})</span>}
        />
      </SettingsSection>
      <fieldset className="kivo-review-provision-step__emergency" disabled={order.locked}>
        <E911Row form={order.emergencyOf(number)} />
      </fieldset>
      <SettingsSection>
        <SettingsRow
          label="Monthly cost"
          description="Number rental, calls and texting usage included"
          value={<span className="kivo-text-heading">Included</span>}
        />
      </SettingsSection>
      <Button
        type="primary"
        size="large"
        block
        loading={busy}
        disabled={!number || !displayName.trim()}
        onClick={() => number && order.place({ number, name: displayName, people })}
      >
        {busy ? 'Provisioning...' : 'Provision Number'}
      </Button>
      <OrderProblem order={order} onGoToSearch={onGoToSearch} />
      <Hint>
        By provisioning, you agree to use this number only for your practice’s communication, in line with HIPAA. 911,
        988 and 711 work from every line. If the power or internet is out, this computer can’t call 911. Use a phone.
      </Hint>
    </>
  )
}

/**
 * Number and name come from the new line itself. The typed name is used only if the line has no
 * display name. The status role lets screen readers announce the result without moving the focus.
 */
function Provisioned({ line, name }: { line: NewLine; name: string }) {
  // Decided by the number on the line, which is the one that was really ordered: toll-free numbers
  // are verified, the others registered.
  const texting = isTollFreeE164(line.telnyx_number)
    ? "To turn on texting, submit the one-time toll-free carrier verification ($19.50) from Lines whenever you're ready; it usually takes 1–2 weeks."
    : "To turn on texting, submit the one-time carrier registration ($19.50) from Lines whenever you're ready."
  return (
    <div className="kivo-review-provision-step__done" role="status">
      <CheckCircleIcon size={56} className="kivo-review-provision-step__accent" />
      <StepHead title="Number Provisioned!">
        {formatPhone(line.telnyx_number)} is now active as "{line.display_name || name}". Calls and voicemail work now.{' '}
        {texting}
      </StepHead>
      <p className="kivo-review-provision-step__accent">Next up: let's configure your line's features</p>
    </div>
  )
}
