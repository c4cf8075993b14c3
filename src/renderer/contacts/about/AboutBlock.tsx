/*
 * Gives the groups in a contact's side column their common look: a labelled block with room for an
 * error, quiet text, a row of actions and a small form with its Save button.
 */
import type { ReactNode } from 'react'

import './aboutBlock.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'

interface Content {
  children: ReactNode
}

/** One group of the side column, with its error below its controls. */
export function AboutBlock({ label, error, children }: Content & { label?: string; error?: string | null }) {
  return (
    <div className="kivo-about-block">
      {label && <h3 className="kivo-about-block__label">{label}</h3>}
      {children}
      <ErrorLine>{error}</ErrorLine>
    </div>
  )
}

export const AboutSub = ({ children }: Content) => <p className="kivo-text-quiet">{children}</p>

export const AboutActions = ({ children }: Content) => <div className="kivo-about-block__actions">{children}</div>

/** Enter in one of its fields saves. */
export function AboutForm({ onSubmit, children }: Content & { onSubmit: () => void }) {
  return (
    <form
      className="kivo-about-block__form"
      noValidate
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew, losing the
        // app's state.
        event.preventDefault()
        onSubmit()
      }}
    >
      {children}
    </form>
  )
}

/**
 * Needs to stand inside an AboutForm: it has no click handler, and its submit type sends a press
 * through the form's onSubmit, just as Enter does.
 */
export const AboutSave = ({ disabled }: { disabled: boolean }) => (
  <ActionButton type="submit" disabled={disabled}>
    Save
  </ActionButton>
)
