import './keyScreen.css'
import type { ReactNode } from 'react'

import { SignInHelp } from '#renderer/frame/help/SignInHelp.tsx'

export interface KeyScreenProps {
  picture?: ReactNode
  title: string
  children: ReactNode
  /** Links shown at the bottom, before the help link. */
  links?: ReactNode
}

/** One calm column for whatever stands between a person and the open keys. */
export const KeyScreen = ({ picture, title, children, links }: KeyScreenProps) => (
  <div className="kivo-key-screen">
    <div className="kivo-key-screen__strip" />
    <main className="kivo-key-screen__column">
      <div className="kivo-key-screen__picture">{picture}</div>
      <h1 className="kivo-key-screen__title">{title}</h1>
      {children}
      <div className="kivo-key-screen__links">
        {links}
        <SignInHelp up />
      </div>
    </main>
  </div>
)
