import './startView.css'
import type { ReactNode } from 'react'

import { SignedOutEmergencyNote } from '#renderer/calls/emergency/SignedOutEmergencyNote.tsx'

export interface StartViewProps {
  picture: ReactNode
  title: string
  text: string
  children: ReactNode
  /** Read out when it appears by itself. */
  announced?: boolean
}

/** One centred column that fills the window before anyone is signed in. */
export const StartView = ({ picture, title, text, children, announced = false }: StartViewProps) => (
  <div className="kivo-start-view">
    <div className="kivo-start-view__strip" />
    <main className="kivo-start-view__column" {...(announced ? { 'aria-live': 'polite' } : {})}>
      {picture}
      <h1 className="kivo-start-view__title">{title}</h1>
      <p className="kivo-start-view__text">{text}</p>
      {children}
    </main>
    <footer>
      <SignedOutEmergencyNote />
    </footer>
  </div>
)
