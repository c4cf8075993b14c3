/*
 * Shows an alert dialog saying that a call to this number wasn't placed, with the emergency
 * wording for numbers abroad. It keeps no open state of its own: OK and Escape both call
 * `onClose`, and the parent has to take it away.
 */
import '#renderer/calls/emergency/e911.css'
import { useId } from 'react'

import { EMERGENCY_TEXT } from '#shared/calls/emergencyWording.ts'
import { dots } from '#shared/values/words.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useFocusBack } from '#ui/useFocusBack.ts'

interface CallNotAllowedNoticeProps {
  number: string
  lineName: string | null
  onClose: () => void
}

export function CallNotAllowedNotice({ number, lineName, onClose }: CallNotAllowedNoticeProps) {
  useFocusBack()
  // The ids tie heading and text to the dialog for screen readers, and stay unique if two notices
  // are on the page.
  const [headingId, bodyId] = [useId(), useId()]
  return (
    <section
      className="kivo-e911-pop kivo-e911-abroad"
      role="alertdialog"
      aria-labelledby={headingId}
      aria-describedby={bodyId}
      onKeyDown={({ key }) => key === 'Escape' && onClose()}
    >
      <header>
        <h2 id={headingId} className="kivo-text-heading">
          {number}
        </h2>
        <p className="kivo-text-quiet">{dots('Didn’t call', lineName)}</p>
      </header>
      <div id={bodyId} className="kivo-e911-abroad__body">
        <strong>{EMERGENCY_TEXT.abroadTitle}</strong>
        <p>{EMERGENCY_TEXT.abroadBody}</p>
        <p className="kivo-text-quiet">{EMERGENCY_TEXT.abroadNote}</p>
      </div>
      <footer className="kivo-e911-pop__foot">
        <LinkButton autoFocus onClick={onClose}>
          OK
        </LinkButton>
      </footer>
    </section>
  )
}
