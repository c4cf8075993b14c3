/*
 * Shows the keyboard shortcuts and lets a person change them by pressing new keys. Each changeable
 * row swaps its button for a recorder, which catches key presses and hands them to the row. The
 * row refuses keys that are taken or reserved, and passes free ones up to be saved in the
 * computer's preferences. The new keys then come back down through the loaded preferences, so a
 * row keeps no copy of them.
 */
import './shortcuts.css'
import { Fragment, useEffect, useEffectEvent, useRef, useState } from 'react'

import { CardLabel, RowEnd, SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import { SwitchRow } from '#renderer/account/settings/SwitchRow.tsx'
import { usePrefs } from '#renderer/account/settings/usePrefs.ts'
import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { keyCaps, onMac } from '#renderer/frame/shell/accelerators.ts'
import { CALL_SHORTCUTS, DEFAULT_SHORTCUTS, type ShortcutAction } from '#shared/account/computerPrefs.ts'
import { shortcutText, type EditorAction } from '#shared/email/emailEditorKeys.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { acceleratorOf, isReserved } from './recordedKeys.ts'

const LABELS: Record<ShortcutAction, string> = {
  search: 'Search',
  call: 'New call',
  answer: 'Answer',
  decline: 'Decline',
  mute: 'Mute',
  hold: 'Hold',
  end: 'End call',
}
/**
 * The order of LABELS is also the order of the rows under "Anywhere in Kivo".
 */
const ACTIONS = Object.keys(LABELS) as ShortcutAction[]
/**
 * Whatever isn't a call shortcut, so an action added to LABELS gets a row in one of the two cards
 * without further work.
 */
const APP_ACTIONS = ACTIONS.filter((action) => !CALL_SHORTCUTS.some((one) => one === action))

const EDITOR_ROWS: [EditorAction, label: string][] = [
  ['edit', 'Edit a block'],
  ['moveUp', 'Move a block up'],
  ['moveDown', 'Move a block down'],
  ['duplicate', 'Duplicate a block'],
  ['delete', 'Delete a block'],
  ['undo', 'Undo'],
  ['redo', 'Redo'],
]

/**
 * The keys as words for messages and button names: off a Mac, CmdOrCtrl+1 becomes "Ctrl 1".
 */
const spoken = (accelerator: string) => keyCaps(accelerator).join(' ')

export function ShortcutsSection() {
  const [, save, read] = usePrefs()
  // Undefined until the snapshot has data, which leaves the email editor's keys out.
  const emailIsOn = useSettingsSnapshot().data?.flags.email_enabled
  return (
    <SectionLayout title="Keyboard shortcuts" sub="Click a shortcut to change it.">
      <Loaded from={read} what="settings" placeholder={null}>
        {({ shortcuts: { keys, background } }) => {
          // Each row saves a patch with its own action alone, but gets the keys of all actions,
          // because it must find out whether another one holds the pressed keys.
          const rows = (actions: readonly ShortcutAction[]) =>
            actions.map((action) => (
              <ShortcutRow
                key={action}
                action={action}
                keys={keys}
                onChange={(accelerator) => save({ shortcuts: { keys: { [action]: accelerator } } })}
              />
            ))
          return (
            <>
              <CardLabel>Anywhere in Kivo</CardLabel>
              <SettingsSection>{rows(APP_ACTIONS)}</SettingsSection>
              <CardLabel>In a list</CardLabel>
              <SettingsSection>
                <SettingsRow
                  label="Next or previous row"
                  description="Tab leads to the list, and on to what follows it. In the schedule, the left and right keys change the day."
                  value={
                    <>
                      <kbd className="kivo-shortcuts__cap">↑</kbd> <kbd className="kivo-shortcuts__cap">↓</kbd>
                    </>
                  }
                />
              </SettingsSection>
              <CardLabel>During a call</CardLabel>
              <SettingsSection>
                {rows(CALL_SHORTCUTS)}
                <SwitchRow
                  label="Work when Kivo is in the background"
                  description="Answer, decline and mute from any app."
                  checked={background}
                  onChange={(on) => save({ shortcuts: { background: on } })}
                />
              </SettingsSection>
              {emailIsOn && <EditorKeys />}
              <div>
                <LinkButton onClick={() => save({ shortcuts: { keys: DEFAULT_SHORTCUTS } })}>
                  Reset to defaults
                </LinkButton>
              </div>
            </>
          )
        }}
      </Loaded>
    </SectionLayout>
  )
}

interface ShortcutRowProps {
  action: ShortcutAction
  keys: Record<ShortcutAction, string>
  onChange: (accelerator: string) => void
}

function ShortcutRow({ action, keys, onChange }: ShortcutRowProps) {
  const [recording, setRecording] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const button = useRef<HTMLButtonElement>(null)

  // Serves for a finished, cancelled or abandoned recording alike. It saves nothing itself: when
  // the recorder loses focus, the earlier keys stay.
  function stop(): void {
    setRecording(false)
    setError(null)
  }

  // A press that makes no shortcut, such as Ctrl by itself on the way to Ctrl 1, is ignored and
  // recording goes on; only Escape ends it. Taken or reserved keys show an error and leave the
  // recorder open for another try. Free keys are saved, and then recording ends.
  function onKeyDown(event: KeyboardEvent): void {
    const accelerator = acceleratorOf(event)
    if (accelerator) {
      // The row's own action is skipped, so pressing its present keys again doesn't count as a
      // clash with itself.
      const holder = ACTIONS.find((other) => other !== action && keys[other] === accelerator)
      if (holder) return setError(`${spoken(accelerator)} is already ${LABELS[holder]}.`)
      if (isReserved(accelerator)) return setError(`${spoken(accelerator)} is kept for your computer. Try other keys.`)
      onChange(accelerator)
    } else if (event.key !== 'Escape') return
    stop()
    // The button is back with the next render.
    setTimeout(() => button.current?.focus())
  }

  return (
    <SettingsRow
      label={LABELS[action]}
      description={error && <ErrorLine>{error}</ErrorLine>}
      control={
        recording ? (
          <Recorder onKeyDown={onKeyDown} onLeave={stop} />
        ) : (
          <button
            ref={button}
            type="button"
            className="kivo-shortcuts__keys"
            aria-label={`${LABELS[action]}: ${spoken(keys[action])}. Change`}
            onClick={() => setRecording(true)}
          >
            {keyCaps(keys[action]).map((cap) => (
              <Fragment key={cap}>
                <kbd className="kivo-shortcuts__cap">{cap}</kbd>{' '}
              </Fragment>
            ))}
          </button>
        )
      }
    />
  )
}

/** Takes every key, and the call keys from the system, for as long as it has the focus: a call must get them back. */
function Recorder({ onKeyDown, onLeave }: { onKeyDown: (event: KeyboardEvent) => void; onLeave: () => void }) {
  const box = useRef<HTMLSpanElement>(null)
  // The window listener is added once per recording, while this effect event still calls the
  // onKeyDown of the latest render. Without it, a press would be compared with the keys known when
  // recording began.
  const take = useEffectEvent((event: KeyboardEvent) => {
    event.preventDefault()
    event.stopImmediatePropagation()
    onKeyDown(event)
  })
  useEffect(() => {
    const setRecording = (on: boolean) => void window.kivo.computerPrefs.recording(on).catch(reportError)
    const listener = (event: KeyboardEvent) => take(event)
    // The box must have the focus before it can lose it: onBlur is what ends a recording when the
    // person clicks elsewhere.
    box.current?.focus()
    setRecording(true)
    // Listening in the capture phase on the window takes the press before handlers deeper in the
    // page. Stopping it there keeps an existing shortcut from running while its keys are being
    // recorded.
    window.addEventListener('keydown', listener, true)
    // Runs however the recorder goes away, be it a save, Escape, lost focus or leaving the page,
    // so each switch to recording is followed by a switch back.
    return () => {
      window.removeEventListener('keydown', listener, true)
      setRecording(false)
    }
  }, [])
  return (
    <RowEnd>
      <span className="kivo-shortcuts__cancel">Esc to cancel</span>
      <span ref={box} className="kivo-shortcuts__recorder" tabIndex={-1} data-recording-shortcut="1" onBlur={onLeave}>
        Press new keys…
      </span>
    </RowEnd>
  )
}

/**
 * For reading only: these keys can't be changed here, and the search for a clash doesn't look at
 * them.
 */
const EditorKeys = () => (
  <>
    <CardLabel>In the email editor</CardLabel>
    <SettingsSection>
      {EDITOR_ROWS.map(([action, label]) => (
        <SettingsRow
          key={action}
          label={label}
          value={<kbd className="kivo-shortcuts__cap">{shortcutText(action, onMac())}</kbd>}
        />
      ))}
    </SettingsSection>
  </>
)
