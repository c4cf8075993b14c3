/*
 * Lays out a start page in two parts, a picture with the branding at its foot and the page's own
 * content beside it, and keeps no state.
 */
import './authSplitLayout.css'
import type { ReactNode } from 'react'

export interface AuthSplitLayoutProps {
  /** At the foot of the picture. */
  branding: ReactNode
  children: ReactNode
}

export const AuthSplitLayout = ({ branding, children }: AuthSplitLayoutProps) => (
  <div className="kivo-auth-split-layout">
    <div className="kivo-auth-split-layout__strip" />
    <aside className="kivo-auth-split-layout__picture">
      <div className="kivo-auth-split-layout__branding">{branding}</div>
    </aside>
    <div className="kivo-auth-split-layout__content">{children}</div>
  </div>
)
