/*
 * Lists the steps that get a practice ready and carries out the one that is clicked. The items
 * arrive finished in `state`; `endOf` chooses what stands at the end of a row, and its main button
 * hands the item to `act`, which opens a link, changes the screen, plays the greeting or opens a
 * dialog. After a line is added, the lines are refreshed first and the list is reloaded only once
 * that has succeeded.
 */
import { Suspense, useState } from 'react'

import './firstRun.css'
import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { onFirstUse } from '#renderer/frame/onFirstUse.tsx'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { spokenUrl } from '#renderer/lines/spokenUrl.ts'
import { TaskRow, TaskStatus } from '#renderer/today/TaskRow.tsx'
import { TodayCard } from '#renderer/today/TodayCard.tsx'
import { DEFAULT_VOICE, STANDARD } from '#shared/lines/lineSettings.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import {
  CheckIcon,
  ClockIcon,
  FormIcon,
  MailIcon,
  MessageIcon,
  PhoneLineIcon,
  ShieldCheckIcon,
  SmartphoneIcon,
  TeamIcon,
  VoicemailIcon,
} from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { usePreview } from '#ui/usePreview.ts'

import { firstRunCountText, PATHS, type FirstRunItem } from './firstRunItems.ts'
import { PhoneAppHelp } from './PhoneAppHelp.tsx'
import type { FirstRunState } from './useFirstRun.ts'

/**
 * The sheet comes through a dynamic import, so it is rendered inside a `Suspense` boundary that
 * covers the time its code takes to load.
 */
const AddLineSheet = onFirstUse(
  () => import('#renderer/lines/add/AddLineSheet.tsx'),
  (module) => module.AddLineSheet,
)

/**
 * Looked up by an item's key while the step is open; a done step shows a check mark instead. A new
 * key needs an entry here, as React can't render an undefined icon.
 */
const ICONS = {
  account: ShieldCheckIcon,
  number: PhoneLineIcon,
  hours: ClockIcon,
  voicemail: VoicemailIcon,
  texting: MessageIcon,
  phone: SmartphoneIcon,
  team: TeamIcon,
  form: FormIcon,
  email: MailIcon,
}

interface FirstRunListProps extends Pick<ShellProps, 'session' | 'lines' | 'onNavigate' | 'onLinesChanged'> {
  state: FirstRunState
  /** The screen already shows its one filled button. */
  filledTaken: boolean
}

export function FirstRunList({ session, lines, state, onNavigate, onLinesChanged, filledTaken }: FirstRunListProps) {
  // One value for both dialogs, so they can't be open together.
  const [dialog, setDialog] = useState<'number' | 'phone' | null>(null)
  const greeting = usePreview(state.heard)
  const openLink = useOpenLink()
  // Kept only in this component, so done steps are hidden again after a remount.
  const [doneShown, setDoneShown] = useState(false)
  // This has to stay below the hooks: React needs the same hooks in each render, also in those
  // before the items are there.
  if (!state.items) return null

  // A link goes before a path, and a path before the key. So a number step with the path "/lines"
  // leads there instead of opening the sheet.
  function act({ key, href, path }: FirstRunItem) {
    if (href) openLink(href)
    else if (path) onNavigate(path)
    else if (key === 'voicemail') greeting.play(key, () => spokenUrl(DEFAULT_VOICE, STANDARD))
    else if (key === 'phone' || key === 'number') setDialog(key)
  }

  // A done step or one with a status gets words and no button, so a step that reads "Waiting on ID
  // check" can't be started from here.
  function endOf(item: FirstRunItem) {
    // `skipped` matters only on a done step, and being done outranks a status.
    const status = item.done ? (item.skipped ? 'Skipped' : 'Done') : item.status
    if (status) return <TaskStatus>{status}</TaskStatus>
    // Only the step that opens the number sheet gets a full button, tinted if the screen's one
    // filled button is taken. With a path it falls through to a plain link button.
    if (item.key === 'number' && !item.path)
      return (
        <ActionButton look={filledTaken ? 'tinted' : 'filled'} onClick={() => act(item)}>
          {item.action}
        </ActionButton>
      )
    // `act` starts the greeting under the item's key, so this finds the row that is playing, whose
    // button is then disabled until the sound ends.
    const playing = greeting.playing === item.key
    return (
      <>
        {item.skip && <LinkButton onClick={state.workAlone}>{item.skip}</LinkButton>}
        <LinkButton disabled={playing} onClick={() => act(item)}>
          {playing ? 'Playing…' : item.action}
        </LinkButton>
      </>
    )
  }

  // Whoever is waiting stands below this list.
  const shown = state.items.filter(({ done }) => doneShown || !done)
  // The count is taken from all items, not from those shown, so hiding the done steps doesn't
  // change it.
  return (
    <TodayCard title="Get your practice ready" note={firstRunCountText(state.items)}>
      <ul>
        {shown.map((item) => (
          <TaskRow
            key={item.key}
            icon={item.done ? CheckIcon : ICONS[item.key]}
            tone={item.done ? 'done' : undefined}
            compact={item.done}
            title={item.title}
            detail={item.sub}
            actions={endOf(item)}
          />
        ))}
      </ul>
      <div className="kivo-first-run__foot">
        {state.items.some(({ done }) => done) && (
          <LinkButton aria-expanded={doneShown} onClick={() => setDoneShown(!doneShown)}>
            {doneShown ? 'Hide done steps' : 'Show done steps'}
          </LinkButton>
        )}
        <LinkButton onClick={state.hide}>Hide this list</LinkButton>
      </div>
      {dialog === 'number' && (
        <Suspense>
          <AddLineSheet
            firstRun
            session={session}
            activeLines={lines.length}
            onClose={() => setDialog(null)}
            onAdded={() => void onLinesChanged().then(state.reload)}
          />
        </Suspense>
      )}
      {dialog === 'phone' && (
        <PhoneAppHelp
          email={session.user_email}
          onClose={() => setDialog(null)}
          onDevices={() => onNavigate(PATHS.devices)}
        />
      )}
    </TodayCard>
  )
}
