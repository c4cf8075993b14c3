/*
 * Shows the built-in automations as a list of rows with switches, or a single journey card when
 * there are no rows to show. OnItsOwn passes the email flag from the settings snapshot to
 * useBuiltins and turns the answer into rows. Group draws those rows and sends each switch change
 * through useChangeBuiltin, while Journey loads its own settings and booking pages. A copy kept
 * for offline use goes through the same Group, but its rows show a word in place of the switch, so
 * nothing can be changed from it.
 */
import './onItsOwn.css'
import { readBookingPages } from '#renderer/automations/bookingPages.ts'
import { builtinIcon } from '#renderer/automations/builtins/builtinIcon.ts'
import { useBuiltins, useChangeBuiltin } from '#renderer/automations/builtins/useBuiltins.ts'
import { JourneyCard } from '#renderer/automations/journey/JourneyCard.tsx'
import { useBuiltinSending } from '#renderer/automations/useBuiltinSending.ts'
import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import {
  BUILTIN_NAMES,
  builtinLine,
  builtinPath,
  channelsWords,
  didntArriveWords,
  sentWords,
} from '#renderer/practice/reminders/builtinWords.ts'
import type { BuiltinAutomation } from '#shared/email/emailAutomations.ts'
import { shortWhen } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { BusySwitch } from '#ui/BusySwitch.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { ChevronRightIcon } from '#ui/icons/icons.ts'
import { useNow } from '#ui/useNow.ts'

type OnItsOwnProps = Pick<ShellProps, 'admin' | 'onNavigate'>

/** What Kivo sends without an automation of the practice's own. */
export function OnItsOwn(props: OnItsOwnProps) {
  const snapshot = useSettingsSnapshot()
  // Comparing with true makes the argument false while the snapshot has no data yet, so an unknown
  // flag counts as off.
  const builtins = useBuiltins(snapshot.data?.flags.email_enabled === true)
  const { data: answer } = builtins
  const isKept = answer?.state === 'offline'
  // Rows come only from an "ok" or "offline" answer. Another state, or an answer without builtins,
  // gives an empty list, which leads to the journey card below.
  const rows = answer?.state === 'ok' || isKept ? (answer.builtins ?? []) : []
  // This wait has to stand after both hooks, so that they run on every render, and before the
  // length check, because rows are also empty while loading and the journey card would flash up
  // first.
  if (snapshot.loading || builtins.loading) return null
  if (rows.length === 0) return <Journey {...props} />
  // An undefined keptSince marks the rows as live, and Group then offers the switches.
  return <Group {...props} rows={rows} keptSince={isKept ? answer.fetchedAt : undefined} />
}

function Journey({ onNavigate }: OnItsOwnProps) {
  const journey = useLoad({
    key: ['automations', 'journeyCard'],
    load: async () => {
      const settings = await window.kivo.clientJourney.getSettings()
      // Pages are read only when a booking form is set. A failed read becomes null, so the card
      // still appears with its settings, whereas a failure of getSettings fails the whole load.
      const pages = settings?.booking_form_id ? await readBookingPages().catch(() => null) : null
      return settings && { settings, pages }
    },
  })
  // Null means that the load finished and found no settings, so nothing is drawn. Undefined data
  // passes this check on purpose: after a failed load the card still has to appear with its error
  // text.
  if (journey.loading || journey.data === null) return null
  return (
    <>
      <JourneyCard
        settings={journey.data?.settings}
        pages={journey.data?.pages ?? null}
        error={journey.failed ? 'Couldn’t load. Open it to try again.' : null}
        onOpen={() => onNavigate(builtinPath('client_journey'))}
      />
      <h2 className="kivo-text-heading">Your automations</h2>
    </>
  )
}

interface GroupProps extends OnItsOwnProps {
  rows: readonly BuiltinAutomation[]
  /** For the copy that is kept for offline use, when it was read. */
  keptSince: string | null | undefined
}

function Group({ rows, keptSince, onNavigate }: GroupProps) {
  // The busy flag takes no key and disables every switch in the list at once, while isBusy is
  // asked per key, so that the loading state can sit on a single row.
  const { switchTo, busy, isBusy, error } = useChangeBuiltin()
  const sendingOf = useBuiltinSending()
  const now = useNow().getTime()
  // Tests for undefined and not for a falsy value, because null also means a kept copy, just one
  // whose reading time isn't known.
  const isKept = keptSince !== undefined
  // A time that is missing or can't be parsed gives NaN, and the header then leaves out its "As
  // of" part.
  const keptAt = Date.parse(keptSince ?? '')

  return (
    <section className="kivo-on-its-own" aria-label="Kivo sends these on its own">
      <header>
        <h2 className="kivo-text-heading">Kivo sends these on its own</h2>
        {isKept && (
          <p className="kivo-text-quiet">
            {dots('You’re offline', Number.isNaN(keptAt) ? null : `As of ${shortWhen(keptAt, now)}`)}
          </p>
        )}
      </header>
      <ErrorLine>{error}</ErrorLine>
      <ul>
        {rows.map((builtin) => {
          const { key, on } = builtin
          const name = BUILTIN_NAMES[key]
          // The word describes the actual sending, which can differ from the stored setting in
          // "on": a row may be switched on and still carry a missing text that says what holds it
          // up.
          const { word, missing } = sendingOf(builtin)
          const Icon = builtinIcon[key]
          const didntArrive = didntArriveWords(builtin)
          return (
            <li key={key} data-off={!on}>
              <div className="kivo-on-its-own__row">
                <button
                  type="button"
                  aria-label={`${name}, ${word.toLowerCase()}. Open`}
                  onClick={() => onNavigate(builtinPath(key))}
                />
                <Icon size={18} />
                <span className="kivo-on-its-own__words">
                  <strong>{name}</strong>
                  <span>{builtinLine(builtin)}</span>
                </span>
                <span className="kivo-on-its-own__facts">
                  <span>{channelsWords(builtin.channels)}</span>
                  <span>{sentWords(builtin)}</span>
                  {didntArrive && <span data-tone="warn">{didntArrive}</span>}
                  {missing && <span data-tone="warn">{missing.text}</span>}
                </span>
                <ChevronRightIcon size={16} />
              </div>
              {isKept ? (
                <span>{word}</span>
              ) : (
                <BusySwitch
                  size="small"
                  checked={on}
                  loading={isBusy(key)}
                  disabled={busy}
                  aria-label={`${name}: ${on ? 'on' : 'off'}`}
                  onChange={(next) => switchTo(builtin, next)}
                />
              )}
            </li>
          )
        })}
      </ul>
    </section>
  )
}
