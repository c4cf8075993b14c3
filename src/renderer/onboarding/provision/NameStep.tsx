/*
 * Asks for the new line's display name and for the business details that texting will need later.
 * Both are controlled from outside: the name goes up through onName, and BusinessFields reports
 * its edits to the form. Nothing is saved in this step, and whether the entries suffice is for the
 * parent to decide.
 */
import { Input } from 'antd'

import { BusinessFields } from '#renderer/onboarding/number/BusinessFields.tsx'
import { callerIdPreview, isCallerIdCut } from '#renderer/onboarding/number/numberRules.ts'
import type { BusinessIdentityForm } from '#renderer/onboarding/number/useBusinessIdentity.ts'
import { formatPhone, isTollFreeE164 } from '#shared/clients/phone.ts'
import { Field } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'

export interface NameStepProps {
  number: string | null
  /**
   * Passed on as typed, spaces included; the order trims it. A name of spaces alone shows no
   * Caller ID. "Willow Counseling" has 17 characters, so the preview reads "WILLOW COUNSELI" with
   * the remark that it is cut.
   */
  name: string
  onName: (name: string) => void
  /**
   * Its fields are rendered without autoFocus, so that the focus starts in the display name.
   */
  business: BusinessIdentityForm
}

export function NameStep({ number, name, onName, business }: NameStepProps) {
  const registration = isTollFreeE164(number) ? 'toll-free carrier verification' : 'US carrier registration'
  return (
    <>
      <p>This name is for your team only. Callers will see it as your Caller ID (first 15 characters, uppercase).</p>
      <p className="kivo-provision-wizard__chosen">
        Selected number <strong>{formatPhone(number)}</strong>
      </p>
      <Field required label="Display name">
        {(control) => (
          <Input
            {...control}
            autoFocus
            size="large"
            maxLength={100}
            placeholder="e.g. Main Office, Dr. Rivera direct"
            value={name}
            onChange={({ target }) => onName(target.value)}
          />
        )}
      </Field>
      {name.trim() && (
        <Hint>
          Caller ID: <strong>{callerIdPreview(name)}</strong>
          {isCallerIdCut(name) && ' (truncated to 15 chars)'}
        </Hint>
      )}
      <h3>Business details for texting</h3>
      <Hint>
        Used when you set up texting. Calls and voicemail work as soon as your number is set up; texting needs a
        one-time {registration} (fee shown before you submit) that you submit from Lines whenever you're ready.
      </Hint>
      <BusinessFields form={business} />
    </>
  )
}
