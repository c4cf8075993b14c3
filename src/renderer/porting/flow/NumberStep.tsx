/*
 * Collects the number to move and the name it will carry, and shows whether the carrier lets it
 * go. Until the flow has a port, typing goes through `edit`, and the button or Enter sends a
 * `check` event whose answer comes back as `flow.check`. Once there is a port, its saved number
 * and name replace the fields and can't be edited here. The component keeps no state of its own:
 * text, errors and progress are all read from the flow.
 */
import { Button, Input } from 'antd'

import { friendlyCarrier } from '#renderer/porting/portStages.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { LINE_NAME_MAX } from '#shared/lines/lines.ts'
import type { PortCheck } from '#shared/lines/porting.ts'
import { dots } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'
import { Field } from '#ui/Field.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'

import type { KeepNumberState } from './useKeepNumber.ts'

export function NumberStep({ keep: { flow, send, edit } }: { keep: KeepNumberState }) {
  const { port, forms, errors, check, busy, kind } = flow
  const fax = kind === 'fax'
  const nameLabel = fax ? 'Fax number name' : 'Line name'
  if (port) {
    return (
      <SettingsSection>
        <SettingsRow label="Your number" value={formatPhone(port.phone_number)} />
        <SettingsRow label={nameLabel} value={port.display_name} />
      </SettingsSection>
    )
  }
  return (
    <>
      <Field
        label={fax ? 'Your fax number' : 'Your number'}
        hint={`The number that ${fax ? 'other offices fax' : 'your clients know'}. It keeps working while it moves.`}
        error={errors.phone}
        announce
      >
        {(control) => (
          <div className="kivo-keep-number__check">
            <PhoneField
              {...control}
              autoFocus
              placeholder="(512) 555-0199"
              value={forms.phone}
              onChange={(phone) => edit({ phone })}
              onPressEnter={(event) => {
                // In the step frame, Enter also presses "Continue".
                event.stopPropagation()
                send({ type: 'check' })
              }}
            />
            <Button loading={busy?.name === 'check'} onClick={() => send({ type: 'check' })}>
              Check
            </Button>
          </div>
        )}
      </Field>
      {check && <CheckResult check={check} fax={fax} />}
      <Field label={nameLabel} hint="Only your team sees it." error={errors.name} announce>
        {(control) => (
          <Input
            {...control}
            maxLength={LINE_NAME_MAX}
            placeholder={fax ? 'e.g. Office fax' : 'e.g. Front desk'}
            value={forms.name}
            onChange={({ target }) => edit({ name: target.value })}
          />
        )}
      </Field>
    </>
  )
}

function CheckResult({ check, fax }: { check: PortCheck; fax: boolean }) {
  const number = formatPhone(check.phone_number)
  // A refusal shows the check's `message`, then its `reason`, then the built-in sentence. `??`
  // passes over null and undefined only, so an empty `message` would still win.
  if (!check.portable) {
    return (
      <Banner title={`${number} can’t move to Kivo`}>
        {check.message ??
          check.reason ??
          `Its carrier doesn’t let it go. ${fax ? 'Get a new fax number' : 'Forward its calls to a Kivo number'} instead.`}
      </Banner>
    )
  }
  // Wireless is tested first: a check with both flags set says “mobile”, one with only `toll_free`
  // says “toll-free”, and one with neither gives a falsy value instead of a word. The remark about
  // texts needs a voice number that is also `messaging_capable`.
  const kind = check.wireless ? 'mobile' : check.toll_free && 'toll-free'
  return (
    <Banner tone="info" title={`${number} can move to Kivo`}>
      {dots(friendlyCarrier(check.carrier_name), kind, !fax && check.messaging_capable && 'its texts move too')}
    </Banner>
  )
}
