/*
 * Draws one row of the list and lets it be marked done. The box hands the row's id and callbacks
 * to the controller from context, and the row then follows the phase that the controller holds for
 * that id, until it is hidden. A hidden row can still be mounted, so the focus has to be passed on
 * in two cases, when the row hides and when it unmounts, and passFocusOn serves both. Without a
 * controller the row stays at rest and has no box.
 */
import './spine.css'
import {
  isValidElement,
  useContext,
  useId,
  useLayoutEffect,
  useRef,
  type ComponentType,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
} from 'react'

import { AiGlyph } from '#ui/ai/AiGlyph.tsx'
import { cx } from '#ui/cx.ts'
import { SETTLE_MS } from '#ui/list/movingRows.ts'

import { DoneBox } from './Done.tsx'
import { SpineDoneContext, useDonePhase } from './spineDone.ts'
import { spineLook, type SpineKind, type SpineStatus } from './spineLook.ts'
import { SpineTitleId } from './spineTitleId.ts'
import { StatusDot } from './StatusDot.tsx'

export interface SpineRowProps {
  id: string
  time?: ReactNode
  ampm?: ReactNode
  status?: SpineStatus
  kind?: SpineKind
  title: ReactNode
  subtitle?: ReactNode
  /** Shows all of the subtitle, on as many lines as it takes. */
  wraps?: boolean
  /** A ready element, or an icon that is drawn at 16 px. */
  icon?: ReactElement | ComponentType<{ size?: number }> | undefined
  action?: ReactNode
  /** Shown while the row is pointed at or holds the focus. */
  hoverActions?: ReactNode
  /**
   * Runs when the chance to undo has ended, not at the click. Without it the row has no box.
   */
  onDone?: (() => void | Promise<void>) | undefined
  onUndo?: (() => void) | undefined
  doneLabel?: string | undefined
  /** Makes the title a button; a click anywhere else on the row presses it too. */
  onOpen?: (() => void) | undefined
  /** That button's accessible name. */
  openLabel?: string | undefined
  selected?: boolean
}

export function SpineRow({
  id,
  time,
  ampm,
  status = 'none',
  kind = 'task',
  title,
  subtitle,
  wraps = false,
  icon,
  action,
  hoverActions,
  onDone,
  onUndo,
  doneLabel = 'Marked done',
  onOpen,
  openLabel,
  selected = false,
}: SpineRowProps) {
  const titleId = useId()
  const fold = useRef<HTMLDivElement>(null)
  // The cleanup of a layout effect runs before React takes the row's element out of the document,
  // so passFocusOn can still see whether the focus is inside it and which rows are around it. A
  // passive effect would come too late for that.
  useLayoutEffect(() => {
    const row = fold.current
    return () => passFocusOn(row, focusUnpressed)
  }, [])
  const controller = useContext(SpineDoneContext)?.controller
  const phase = useDonePhase(id)
  // Hiding doesn't unmount the row, so the cleanup above doesn't run for it. Here the next control
  // takes keys at once, without the pause that focusUnpressed makes.
  useLayoutEffect(() => {
    if (phase === 'hidden') passFocusOn(fold.current, (next) => next.focus())
  }, [phase])
  const look = spineLook(status, kind)
  // A row of kind ai shows its own glyph, whatever icon was passed.
  const detailIcon = kind === 'ai' ? <AiGlyph size={16} /> : drawnIcon(icon)

  function openFromRow({ target }: MouseEvent) {
    // Clicks on the title button bubble up to the row. Without this test they would call onOpen
    // twice, and a click on another button in the row would open it as well.
    if (!(target instanceof Element && target.closest('button, label'))) onOpen?.()
  }

  return (
    <div
      ref={fold}
      className="kivo-spine-fold"
      role="listitem"
      data-phase={phase}
      data-reduce={controller?.snapshot().reduceMotion || undefined}
      aria-hidden={phase === 'hidden' || undefined}
    >
      <div
        className="kivo-spine-row"
        data-kind={kind}
        data-dot={look.dot ?? undefined}
        data-phase={phase}
        data-selected={onOpen && selected}
        data-wraps={wraps || undefined}
        onClick={onOpen && openFromRow}
      >
        <div className="kivo-spine-time">
          {time} {ampm && <small>{ampm}</small>}
        </div>
        <div className="kivo-spine-gutter">{look.dot && <StatusDot tone={look.dot} />}</div>
        <div className="kivo-spine-body">
          <div className="kivo-text-cut kivo-spine-title">
            {onOpen ? (
              <button type="button" aria-label={openLabel} aria-current={selected} onClick={onOpen}>
                <span id={titleId}>{title}</span>
              </button>
            ) : (
              <span id={titleId}>{title}</span>
            )}
          </div>
          {(subtitle || detailIcon) && (
            <div className="kivo-spine-detail">
              {detailIcon && <span className="kivo-spine-icon">{detailIcon}</span>}
              {subtitle && <span className={cx('kivo-spine-subtitle', !wraps && 'kivo-text-cut')}>{subtitle}</span>}
            </div>
          )}
        </div>
        <div className="kivo-spine-actions">
          <SpineTitleId value={titleId}>
            {hoverActions && <div className="kivo-spine-extra">{hoverActions}</div>}
            {action}
          </SpineTitleId>
          {look.canBeDone && onDone && controller && (
            <DoneBox
              aria-describedby={titleId}
              checked={phase !== 'rest'}
              onChange={(checked) => {
                // The box is checked in every phase but rest, so unchecking it means undo. Once
                // the row has committed, undo returns false and changes nothing.
                if (!checked) return void controller.undo(id)
                // The title may be any node, so its text is read from the page. "Call Ana" with
                // the label "Call marked done" gives "Call marked done: Call Ana".
                const name = document.getElementById(titleId)?.textContent
                controller.press(id, { onCommit: onDone, onUndo, label: `${doneLabel}: ${name}` })
              }}
            />
          )}
        </div>
      </div>
    </div>
  )
}

/** A row that leaves the list, because it was marked done or called back, hands the focus to the next one. */
function passFocusOn(row: HTMLElement | null, focus: (next: HTMLElement) => void): void {
  // When the focus is somewhere else, it must not be pulled into the list.
  if (!row?.contains(document.activeElement)) return
  const rows = [...(row.closest('.kivo-spine')?.querySelectorAll('.kivo-spine-fold') ?? [])]
  const at = rows.indexOf(row)
  // Rows below come first, then those above from the nearest up: for the third of five rows the
  // order is 4, 5, 2, 1. Each row gives its first button or input, and a row with neither is
  // skipped.
  const controls = [...rows.slice(at + 1), ...rows.slice(0, at).toReversed()].flatMap(
    (other) => other.querySelector<HTMLElement>('button, input') ?? [],
  )
  // Other rows may leave at the same time.
  queueMicrotask(() => {
    // The focus falls to the body when its element is removed. If it is on another element outside
    // the row by now, something else has taken it, and it stays there.
    const { activeElement } = document
    if (activeElement !== document.body && !row.contains(activeElement)) return
    // Passes over controls that left the document in the same update and those in rows that are
    // hidden.
    const next = controls.find((control) => control.isConnected && !control.closest('[data-phase="hidden"]'))
    if (next) focus(next)
  })
}

/** Somebody may be about to press Enter or Space for the client whose row has just gone. */
function focusUnpressed(next: HTMLElement): void {
  const ignore = (event: KeyboardEvent) => {
    if (event.key === 'Enter' || event.key === ' ') event.preventDefault()
  }
  // Listening starts before the focus moves, so that no key slips in between. After SETTLE_MS the
  // control takes Enter and Space again.
  next.addEventListener('keydown', ignore)
  setTimeout(() => next.removeEventListener('keydown', ignore), SETTLE_MS)
  next.focus()
}

function drawnIcon(icon: SpineRowProps['icon']) {
  // An element is returned as it is, with its own size; only a component is given the 16 px.
  if (!icon || isValidElement(icon)) return icon
  const Icon = icon as ComponentType<{ size?: number }>
  return <Icon size={16} />
}
