/*
 * Confirms a mobile number in two steps: the person enters a number, gets a code by text and types
 * it in. `send` leads from the first step to the second and also serves "Text a new code", while
 * `verify` ends the dialog's work by passing the confirmed number to `onDone`. Both steps live in
 * one component, so the number and any typed digits survive going back.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { formatPhone, readDialled, toUsE164 } from '#shared/clients/phone.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'

/**
 * Decides both where typing is cut off and when Confirm becomes usable. The text that speaks of a
 * 6-digit code is written out separately and has to change with it.
 */
const CODE_LENGTH = 6

interface MobileModalProps {
  current: string | null
  /**
   * False when codes can't be texted: the send button is then disabled and a line of text says
   * why.
   */
  canText: boolean
  onClose: () => void
  onDone: (confirmed: string | null) => void
}

export function MobileModal({ current, canText, onClose, onDone }: MobileModalProps) {
  const openLink = useOpenLink()
  const [phone, setPhone] = useState(current ?? '')
  const [code, setCode] = useState('')
  const [step, setStep] = useState<'phone' | 'code'>('phone')
  // Null until the typed text makes a US number, which keeps the send button disabled. The code
  // step offers no way to edit the phone, so this is still the number the code went to.
  const number = toUsE164(phone)
  const verify = useAction(() => window.kivo.profile.verifyMobileCode(code), {
    check: ['account', 'mobile'],
    inline: true,
    // The number in the answer comes first; the one typed here fills in when the answer has none.
    onDone: (answer) => onDone(answer.phone_e164 ?? number),
  })
  const send = useAction(
    (to: string) => {
      // Clears the last failed check, whose error would otherwise stay up beside a newly sent code
      // and hide an error from sending, since the code step shows the error of `verify` first.
      verify.clear()
      return window.kivo.profile.sendMobileCode(to)
    },
    { check: null, inline: true, onDone: () => setStep('code') },
  )
  const sendCode = () => number && send.run(number)
  // Either request marks the dialog as busy in both steps, so a code isn't checked while a new one
  // is being sent.
  const shared = { width: 420, busy: send.busy || verify.busy, onClose }

  // The field keeps digits only, up to the code's length, so a pasted "123 456" becomes 123456. An
  // error from sending is shown here too, because a new code can be asked for from this step.
  if (step === 'code') {
    return (
      <Dialog
        {...shared}
        title="Enter the code"
        error={verify.error ?? send.error}
        cancelLabel="Back"
        onCancel={() => setStep('phone')}
        action={{
          label: 'Confirm',
          busyLabel: verify.busy ? 'Checking…' : 'Confirm',
          disabled: code.length !== CODE_LENGTH,
          onClick: verify.run,
        }}
      >
        <Fields>
          <p>We texted a 6-digit code to {formatPhone(number)}. It expires in 10 minutes.</p>
          <Input
            aria-label="Code"
            placeholder="123456"
            inputMode="numeric"
            autoComplete="one-time-code"
            autoFocus
            value={code}
            onChange={({ target }) => setCode(target.value.replace(/\D/g, '').slice(0, CODE_LENGTH))}
          />
          <LinkButton disabled={shared.busy} onClick={sendCode}>
            Text a new code
          </LinkButton>
        </Fields>
      </Dialog>
    )
  }
  return (
    <Dialog
      {...shared}
      title="Your mobile"
      error={send.error}
      action={{ label: 'Text me a code', busyLabel: 'Sending…', disabled: !canText || !number, onClick: sendCode }}
    >
      <Fields>
        <p>
          Calls passed to you, like an AI receptionist transfer or a crisis call, ring this number. We’ll text it a code
          to confirm it’s yours.
        </p>
        <PhoneField
          aria-label="Mobile number"
          placeholder="(512) 555-0148"
          autoComplete="tel-national"
          autoFocus
          readOnly={send.busy}
          value={phone}
          onChange={setPhone}
        />
        <ErrorLine>{readDialled(phone).kind === 'abroad' && 'Use a US mobile number.'}</ErrorLine>
        <Hint>
          <span>
            By asking for a code, you agree to get it from Kivo by text. Message and data rates may apply.{' '}
            <LinkButton onClick={() => openLink(`${kivoConfig.siteUrl}/texting-terms`)}>Terms</LinkButton>
            {' · '}
            <LinkButton onClick={() => openLink(`${kivoConfig.siteUrl}/privacy`)}>Privacy</LinkButton>
          </span>
        </Hint>
        <ErrorLine>{!canText && 'Texting codes isn’t set up yet. Try again later.'}</ErrorLine>
      </Fields>
    </Dialog>
  )
}
