/*
 * Draws the dialer and passes what the user does to the state it is given, which picks the line,
 * places the call and decides when to close. The typed number drives the rest: it leads to the
 * client's name, their wish for secure messages, a request to be called elsewhere and the
 * emergency notice. Typing, the keypad and the offered number all put their text through the same
 * formatter before it is stored.
 */
import './dialer.css'
import { Button, type InputRef } from 'antd'
import { useRef } from 'react'

import { E911Notice } from '#renderer/calls/emergency/E911Notice.tsx'
import { askedElsewhere } from '#renderer/calls/place/placeCall.ts'
import { useChannelPref } from '#renderer/data/clients/useChannelPref.ts'
import { useContactNames } from '#renderer/data/clients/useContactNames.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { DTMF_KEYPAD } from '#shared/calls/keypad.ts'
import { CHANNEL_PREF_HINT } from '#shared/clients/contactPayments.ts'
import { formatPhone, readDialled } from '#shared/clients/phone.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { PhoneIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'

import { CallFromField } from './CallFromField.tsx'
import { dialerText } from './dialerText.ts'
import type { DialerState } from './useDialer.ts'

export function Dialer({ dialer, mayAddLine }: { dialer: DialerState; mayAddLine: boolean }) {
  const { number, code, lineId } = dialer
  const field = useRef<InputRef>(null)
  // Null for anything but a US number, including a half-typed one and an emergency code. That
  // keeps the request below from being sent for such text.
  const phone = readDialled(number).kind === 'us' ? number : null
  const name = useContactNames([phone])[number]
  // The lists of clients who got no text lead here, and somebody else may answer the phone.
  const isSecureOnly = useChannelPref(phone) === 'secure_only'
  // Whoever opened the dialer may not know of that wish. It is somebody else's if a family shares the phone.
  const { data: elsewhere } = useLoad({
    key: ['calls', 'askedElsewhere', phone],
    // The empty string only satisfies the type, as nothing loads while the phone is null.
    load: () => askedElsewhere(phone ?? ''),
    enabled: phone !== null,
  })

  /** The link disappears, and Enter dials only from the field. */
  function takeElsewhere(): void {
    // The new number also changes the key of the request above, so the hint about the old number
    // goes away by itself.
    dialer.setNumber(dialerText(elsewhere ?? ''))
    field.current?.focus()
  }

  // An emergency code renames the button, but only 911 gives it the danger look. The notice gets
  // an undefined line until a list has arrived, and null if a list came without a usable line.
  // Errors under the button are refusals of emergency calls; other refusals appear as toasts.
  // Closing keeps the typed number in the state, and the next opening overwrites it.
  return (
    <Dialog title="Make a Call" width={360} onClose={dialer.close}>
      <div className="kivo-dialer">
        <CallFromField lines={dialer.offered} value={lineId} onChange={dialer.chooseLine} mayAddLine={mayAddLine} />
        <div>
          <PhoneField
            ref={field}
            className="kivo-dialer__number"
            size="large"
            aria-label="Phone number"
            placeholder="+1 (555) 123-4567"
            autoFocus
            format={dialerText}
            value={number}
            onChange={dialer.setNumber}
            onPressEnter={(event) => {
              // Otherwise the same key press also dismisses the notice that a refusal puts in focus.
              event.preventDefault()
              // Enter gets past the disabled button, so the check for a usable line and number,
              // and for a dial already under way, has to be inside call itself.
              dialer.call()
            }}
          />
          <p className="kivo-dialer__caption" role="status" data-name={name !== undefined}>
            {name ?? 'US & Canada only'}
          </p>
        </div>
        <div className="kivo-dialer__keypad" role="group" aria-label="Keypad">
          {DTMF_KEYPAD.map(({ digit, letters }) => (
            <button
              key={digit}
              type="button"
              className="kivo-dialer__key"
              // The focus stays in the field, so that Enter dials instead of repeating the digit.
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => /\d/.test(digit) && dialer.setNumber(dialerText(number + digit))}
            >
              {digit} <span className="kivo-dialer__letters">{letters}</span>
            </button>
          ))}
        </div>
        {isSecureOnly && <p className="kivo-dialer__warning">{CHANNEL_PREF_HINT.secure_only}</p>}
        {elsewhere && (
          <p className="kivo-dialer__warning">
            Somebody who called from this number wants to be called at {formatPhone(elsewhere)} instead.{' '}
            <LinkButton onClick={takeElsewhere}>Use that number</LinkButton>
          </p>
        )}
        <E911Notice code={code} lineId={dialer.offered ? lineId : undefined} />
        <Button
          type="primary"
          size="large"
          block
          danger={code === '911'}
          icon={<PhoneIcon size={16} />}
          loading={dialer.calling}
          disabled={!dialer.canCall}
          onClick={dialer.call}
        >
          {code ? `Call ${code}` : 'Call'}
        </Button>
        {dialer.emergencyError && (
          <p className="kivo-dialer__error" role="alert">
            {dialer.emergencyError}
          </p>
        )}
      </div>
    </Dialog>
  )
}
