/*
 * Shows a popover in which a day and a time are picked, and reports the moment through onSchedule.
 * The outer component handles opening, closing and focus, while `open` itself belongs to the
 * caller. The panel is mounted anew for each opening; it holds the choice and a clock of its own,
 * and derives from them the times on offer, whether the choice is valid, and the note.
 */
import { Popover, Select } from 'antd'

import './sendLater.css'
import { useEffect, useId, useRef, useState, type ReactElement } from 'react'

import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ChatTool } from '#ui/chat/ChatComposer.tsx'
import { cx } from '#ui/cx.ts'
import { CalendarIcon, ClockIcon } from '#ui/icons/icons.ts'

import {
  dayAndMinutesOf,
  defaultSendLater,
  SEND_LATER_HINT,
  sendLaterAt,
  sendLaterDays,
  sendLaterError,
  sendLaterNote,
  sendLaterTimes,
} from './sendLaterTimes.ts'

/**
 * How often the open panel reads the clock. What it shows can lag by up to 30 seconds, which is
 * why scheduling checks the time once more.
 */
const CLOCK_MS = 30_000

export interface SendLaterProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** The time already chosen, or null, where nothing is scheduled before a further button is pressed. */
  value?: number | null | undefined
  onSchedule: (at: number) => void
  disabled?: boolean
  disabledReason?: string
  /** Replaces the clock button. It must pass on `onClick` and `ref`, as a plain `button` does. */
  children?: ReactElement
}

/** The popover that picks when a text goes out. What is then scheduled is the composer's business. */
export function SendLater(props: SendLaterProps) {
  const { open, onOpenChange, value, onSchedule, disabled = false, disabledReason, children } = props
  // `disabled` wins over `open`: when it turns true, an open popover is hidden without a call of
  // onOpenChange.
  const isShown = open && !disabled
  const zone = usePracticeZone()
  const opener = useRef<Element | null>(null)

  // Hands the focus back to what had it before, as the panel that holds it is about to be removed.
  // If the popover was only ever opened through `open`, no opener was noted and the focus is left
  // alone.
  function close() {
    onOpenChange(false)
    if (opener.current instanceof HTMLElement) opener.current.focus()
  }

  return (
    <Popover
      open={isShown}
      onOpenChange={(next) => {
        // This has to be noted now, because the panel takes the focus a frame after it mounts.
        if (next) opener.current = document.activeElement
        onOpenChange(next && !disabled)
      }}
      trigger="click"
      placement="topRight"
      arrow={false}
      destroyOnHidden
      content={
        <SendLaterPanel
          zone={zone}
          value={value}
          onCancel={close}
          onSchedule={(at) => {
            // Closing comes first, so that onSchedule can still move the focus elsewhere
            // afterwards.
            close()
            onSchedule(at)
          }}
        />
      }
    >
      {children ?? (
        <ChatTool
          label="Send later"
          title={disabled ? disabledReason : 'Send later'}
          aria-haspopup="dialog"
          aria-expanded={isShown}
          disabled={disabled}
        >
          <ClockIcon size={18} />
        </ChatTool>
      )}
    </Popover>
  )
}

interface SendLaterPanelProps extends Pick<SendLaterProps, 'value' | 'onSchedule'> {
  zone: string | null
  onCancel: () => void
}

/**
 * Without a `value` the button reads “Schedule”; with a time or null it reads “Set time”. Null
 * still starts from the default time, as undefined does.
 */
function SendLaterPanel({ zone, value, onCancel, onSchedule }: SendLaterPanelProps) {
  const id = useId()
  const panel = useRef<HTMLDivElement>(null)
  const [now, setNow] = useState(Date.now)
  // Worked out once, on mounting. A time chosen earlier that is no longer valid gives way to the
  // default.
  const [{ day, minutes }, setChosen] = useState(() =>
    value && !sendLaterError(value, now) ? dayAndMinutesOf(value) : defaultSendLater(now, zone),
  )
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), CLOCK_MS)
    // The popover is still hidden while it is being placed, and a hidden element takes no focus.
    const frame = requestAnimationFrame(() => panel.current?.focus({ preventScroll: true }))
    return () => {
      clearInterval(timer)
      cancelAnimationFrame(frame)
    }
  }, [])

  const settings = useLoad({ key: ['practice', 'messaging'], load: () => window.kivo.messaging.get() })
  const times = sendLaterTimes(day, now)
  const at = sendLaterAt(day, minutes)
  const isValid = !sendLaterError(at, now)
  // Until the settings have loaded, the note is made with null for the quiet hours. An invalid
  // time gets no note.
  const note = isValid && sendLaterNote(at, zone, settings.data?.quiet_hours ?? null)
  // The lists of both fields open inside the panel's element; the body is used only while the ref
  // is empty.
  const insidePanel = () => panel.current ?? document.body

  function chooseDay(next: string) {
    // The time of day is kept if the new day offers it, or else the first one offered is taken:
    // 540 becomes 600 on a day that starts at 600. If nothing is offered it stays, and the field
    // shows its placeholder.
    const offered = sendLaterTimes(next, now).map((time) => time.value)
    setChosen({ day: next, minutes: offered.includes(minutes) ? minutes : (offered[0] ?? minutes) })
  }

  // A time that has become invalid isn't reported. Reading the clock again renders the field as an
  // error and disables the button instead.
  function schedule() {
    // The time may have become too soon since the clock was last read.
    if (sendLaterError(at, Date.now())) setNow(Date.now())
    else onSchedule(at)
  }

  return (
    <div
      ref={panel}
      className="kivo-send-later"
      role="group"
      aria-labelledby={`${id}-title`}
      tabIndex={-1}
      onKeyDownCapture={({ key, target }) => {
        // Escape in an open list should close that list, not the whole panel. The check runs in
        // the capture phase, before the field handles the key and is marked as closed.
        const isInOpenList = target instanceof Element && target.getAttribute('aria-expanded') === 'true'
        if (key === 'Escape' && !isInOpenList) onCancel()
      }}
    >
      <p id={`${id}-title`} className="kivo-text-heading">
        Send later
      </p>
      <label htmlFor={`${id}-day`}>Date</label>
      <Select
        id={`${id}-day`}
        prefix={<CalendarIcon size={16} />}
        options={sendLaterDays(now)}
        value={day}
        onChange={chooseDay}
        getPopupContainer={insidePanel}
      />
      <label htmlFor={`${id}-time`}>Time</label>
      <Select
        id={`${id}-time`}
        prefix={<ClockIcon size={16} />}
        options={times}
        value={times.some((time) => time.value === minutes) ? minutes : null}
        placeholder="Pick a time"
        status={isValid ? '' : 'error'}
        aria-describedby={`${id}-hint`}
        listHeight={224}
        onChange={(next: number) => setChosen({ day, minutes: next })}
        getPopupContainer={insidePanel}
      />
      <p id={`${id}-hint`} className={cx('kivo-send-later__hint', !isValid && 'kivo-send-later__hint--error')}>
        {SEND_LATER_HINT}
      </p>
      {note && (
        <p className="kivo-send-later__hint" role="status">
          {note}
        </p>
      )}
      <div className="kivo-send-later__foot">
        <ActionButton onClick={onCancel}>Cancel</ActionButton>
        <ActionButton look="filled" disabled={!isValid} onClick={schedule}>
          {value === undefined ? 'Schedule' : 'Set time'}
        </ActionButton>
      </div>
    </div>
  )
}
