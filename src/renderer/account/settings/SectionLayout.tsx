// The building blocks of a settings section, besides the cards and rows of the design system.
import './settings.css'
import type { ReactNode } from 'react'

import { cx } from '#ui/cx.ts'

interface Children {
  children?: ReactNode
}

interface SectionHeadProps {
  title: string
  sub: string
}

export const SectionHead = ({ title, sub }: SectionHeadProps) => (
  <header className="kivo-settings__head">
    <h2>{title}</h2>
    <p>{sub}</p>
  </header>
)

export const SectionLayout = ({
  title,
  sub,
  wide = false,
  children,
}: SectionHeadProps & Children & { wide?: boolean }) => (
  <div className={cx('kivo-settings__section', wide && 'kivo-settings__section--wide')}>
    <SectionHead title={title} sub={sub} />
    {children}
  </div>
)

/** Side by side where there is room. */
export const Columns = ({ children }: Children) => <div className="kivo-settings__cols">{children}</div>

export const Column = ({ children }: Children) => <div className="kivo-settings__col">{children}</div>

/** A small heading above a card. */
export const CardLabel = ({ children }: Children) => (
  <h3 className="kivo-text-quiet kivo-settings__label">{children}</h3>
)

/** The part of a card that isn't rows. */
export const CardBody = ({ children }: Children) => <div className="kivo-settings__card-body">{children}</div>

/** Several controls at the end of a row. */
export const RowEnd = ({ children }: Children) => <div className="kivo-settings__end">{children}</div>
