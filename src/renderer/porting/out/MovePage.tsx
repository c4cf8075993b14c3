// What the pages about moving a number are laid out with.
import './movePage.css'
import type { ReactNode } from 'react'

import { ChevronLeftIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'

/**
 * Of the props, only `back` and `onBack` are required. `eyebrow` and `lede` have no effect without
 * a `title`, since both are drawn inside the header that depends on it.
 */
export interface MovePageProps {
  back: string
  onBack: () => void
  eyebrow?: string | undefined
  title?: string | undefined
  lede?: ReactNode
  /** Beside the rest, or below it in a narrow window. */
  aside?: ReactNode
  children?: ReactNode
}

/**
 * Without a title the whole header is left out and the page is the back link plus its children,
 * which is how PortOutRequestPage shows its loading and failed states. An empty string counts as
 * no title.
 */
export function MovePage({ back, onBack, eyebrow, title, lede, aside, children }: MovePageProps) {
  return (
    <div className="kivo-move-page">
      <div>
        <LinkButton icon={<ChevronLeftIcon size={14} />} onClick={onBack}>
          {back}
        </LinkButton>
      </div>
      <div className="kivo-move-page__columns">
        <article className="kivo-move-page__main">
          {title && (
            <header>
              {eyebrow && <SectionMarker variant="eyebrow">{eyebrow}</SectionMarker>}
              <h1 className="kivo-move-page__title">
                <PhoneDigits>{title}</PhoneDigits>
              </h1>
              {lede && <p className="kivo-text-muted">{lede}</p>}
            </header>
          )}
          {children}
        </article>
        {aside && <aside className="kivo-move-page__aside">{aside}</aside>}
      </div>
    </div>
  )
}

/**
 * Supplies the `dl` that the `dt` and `dd` of MoveDetailRow need around them, so rows belong
 * inside it.
 */
export const MoveRows = ({ children }: { children: ReactNode }) => <dl className="kivo-move-page__rows">{children}</dl>

export interface MoveDetailRowProps {
  label: string
  value: ReactNode
  note?: ReactNode
  action?: ReactNode
}

/**
 * A plain string value is wrapped in PhoneDigits, any other node is shown as it comes. An empty
 * `note` or `action` draws nothing, so callers can pass '' for none.
 */
export function MoveDetailRow({ label, value, note, action }: MoveDetailRowProps) {
  return (
    <div>
      <dt>{label}</dt>
      <dd>
        {typeof value === 'string' ? <PhoneDigits>{value}</PhoneDigits> : value}
        {note && <small>{note}</small>}
      </dd>
      {action && <dd className="kivo-move-page__action">{action}</dd>}
    </div>
  )
}
