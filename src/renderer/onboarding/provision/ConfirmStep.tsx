/*
 * Shows the choices for a new line once more, places the order, and has a second view for when the
 * line exists. ConfirmStep does everything through the order it is given: the 911 row changes its
 * address, the button calls place and shows busy, and OrderProblem below shows a refusal.
 * ProvisionedView works from the line that came back. Neither keeps state of its own, so the
 * parent decides which of them is seen.
 */
import { Button } from 'antd'

import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { E911Row } from '#renderer/lines/add/NewLineFields.tsx'
import { callerIdPreview, userLabel, type LinePeople } from '#renderer/onboarding/number/numberRules.ts'
import { OrderProblem } from '#renderer/onboarding/number/OrderProblem.tsx'
import type { NumberOrder } from '#renderer/onboarding/number/useNumberOrder.ts'
import { formatPhone, isTollFreeE164 } from '#shared/clients/phone.ts'
import type { NewLine } from '#shared/lines/lines.ts'
import { Hint } from '#ui/Hint.tsx'
import { CheckCircleIcon } from '#ui/icons/icons.ts'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

export interface ConfirmStepProps {
  /**
   * With null, a click on the button places nothing.
   */
  number: string | null
  name: string
  people: LinePeople
  /**
   * The 911 row and the button must get the same order, because the address picked in the row is
   * kept inside it and goes out with place.
   */
  order: NumberOrder
  /**
   * Offered only when the number is no longer available. Other refusals show their text alone, and
   * the button above allows another try.
   */
  onGoToSearch: () => void
}

export function ConfirmStep({ number, name, people, order, onGoToSearch }: ConfirmStepProps) {
  // Needed only for the owner's label. Until the users are there, userLabel falls back to the user
  // id.
  const { data: users } = usePracticeUsers()
  const registration = isTollFreeE164(number) ? 'carrier verification' : 'carrier registration'
  return (
    <>
      <h3>Confirm & Provision</h3>
      <SettingsSection>
        <SettingsRow label="Number" value={formatPhone(number)} />
        <SettingsRow label="Display name" value={name} />
        <SettingsRow label="Caller ID" value={callerIdPreview(name)} />
        <SettingsRow label="Owner" value={people.owner ? userLabel(users, people.owner) : 'Not assigned'} />
        {people.others.length > 0 && <SettingsRow label="Members" value={`+${people.others.length} additional`} />}
        {people.addSelf && <SettingsRow label="You" value="Added as admin" />}
        <SettingsRow label="Texting" value="Set up later from Lines" />
      </SettingsSection>
      <E911Row form={order.emergencyOf(number)} />
      <Hint>
        By provisioning this number, you agree to use it only for your practice's communication, in line with HIPAA.
        Calls and voicemail work right away; texting starts once you submit the {registration} from Lines and it is
        approved.
      </Hint>
      <Button
        type="primary"
        size="large"
        loading={order.busy}
        onClick={() => number && order.place({ number, name, people })}
      >
        Provision Number
      </Button>
      <OrderProblem order={order} onGoToSearch={onGoToSearch} />
    </>
  )
}

export interface ProvisionedViewProps {
  /**
   * The number shown is read from here and not from what was asked for, and it also decides which
   * registration the text names.
   */
  line: NewLine
  /**
   * Stands in when the line has no display name. An empty one counts as none too.
   */
  name: string
  onDone: () => void
}

export function ProvisionedView({ line, name, onDone }: ProvisionedViewProps) {
  const registration = isTollFreeE164(line.telnyx_number) ? 'toll-free carrier verification' : 'carrier registration'
  // The status role lets screen readers announce the success, as this view takes the place of the
  // step without a page change.
  return (
    <div className="kivo-provision-wizard__done" role="status">
      <CheckCircleIcon size={56} />
      <h3>Number Provisioned!</h3>
      <p>
        {formatPhone(line.telnyx_number)} is now active as "{line.display_name || name}". Calls and voicemail work now.
        To turn on texting, submit the one-time {registration} from Lines whenever you're ready (the fee is shown before
        you submit).
      </p>
      <Button type="primary" onClick={onDone}>
        Done
      </Button>
    </div>
  )
}
