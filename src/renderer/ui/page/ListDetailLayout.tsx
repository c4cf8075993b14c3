import './listdetail.css'
import { useLayoutEffect, useRef, type ReactNode } from 'react'

import { ChevronLeftIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

export interface ListDetailLayoutProps {
  /** Names the list, also on the way back to it. */
  listLabel: string
  listHeader?: ReactNode
  list: ReactNode
  listWidth?: number | string
  /** For rows with buttons of their own: the list may take half the page. */
  wideList?: boolean
  /** With it, the detail is a landmark. */
  detailLabel?: string
  detail: ReactNode
  /** What the detail shows, if anything. Where there is no room for both columns, it then takes the list's place. */
  openedId: string | null | undefined
  onBack: () => void
}

export function ListDetailLayout(props: ListDetailLayoutProps) {
  const { listLabel, listHeader, list, listWidth = 420, wideList, detailLabel, detail, openedId, onBack } = props
  const detailColumn = useFollowsFocus(openedId ?? null)
  return (
    <div className="kivo-listdetail" data-open={!!openedId}>
      <section
        className="kivo-listdetail__list"
        aria-label={listLabel}
        data-wide={wideList}
        style={{ width: listWidth }}
      >
        {listHeader}
        <div className="kivo-listdetail__list-body">{list}</div>
      </section>
      <section ref={detailColumn} className="kivo-listdetail__detail" aria-label={detailLabel} tabIndex={-1}>
        {openedId && (
          <div className="kivo-listdetail__back">
            <LinkButton icon={<ChevronLeftIcon size={16} />} onClick={onBack}>
              {listLabel}
            </LinkButton>
          </div>
        )}
        <div key={openedId} className="kivo-listdetail__detail-body">
          {detail}
        </div>
      </section>
    </div>
  )
}

/** The focus follows into a detail that hides the list, and returns to the row when the detail closes. */
export function useFollowsFocus(openedId: string | null) {
  const detail = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    const focused = document.activeElement
    // A composer has taken the focus by now, and the list marks the row that opened it.
    const isInside = detail.current?.contains(focused)
    const opener = isInside ? detail.current?.previousElementSibling?.querySelector('[aria-current="true"]') : focused
    if (openedId === null || !(opener instanceof HTMLElement) || opener === document.body) return
    if (isInside && opener.checkVisibility()) return
    if (!isInside && !opener.checkVisibility()) detail.current?.focus()
    return () => {
      if (document.activeElement === document.body) opener.focus()
    }
  }, [openedId])
  return detail
}
