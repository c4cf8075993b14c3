/*
 * Turns the choices made about an opening into an offer to people on the waitlist. The choices,
 * the entries and the clock yield one request; usePreview sends that as a dry run, and its answer
 * decides whether the offer can go out. `send` is null unless the dry run of exactly the present
 * choices reaches somebody, nobody's number has moved on and no earlier outcome is still unknown.
 * Once a result is stored, the request becomes null, which ends both the dry runs and the check of
 * the time.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { useEmailPaused } from '#renderer/data/practice/useEmailPaused.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { failureOf } from '#renderer/data/reading/failure.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { useSendOnce, type Attempt } from '#renderer/schedule/useSendOnce.ts'
import { leaverOf } from '#shared/clients/phoneOwners.ts'
import type {
  OfferedPerson,
  OfferOpeningRequest,
  OfferOpeningResult,
  WaitlistEntry,
} from '#shared/schedule/schedule.ts'
import { HOUR_MS } from '#shared/time/day.ts'
import { momentOfText, momentText } from '#shared/time/wallClock.ts'
import { useNow } from '#ui/useNow.ts'

import { isOfferOpen, NO_TIME_OPEN, OFFER_STOPPED, offerOpeningAttempt } from './offerAttempts.ts'
import { calendarTargets } from './offerWords.ts'
import { WAITLIST_KEY } from './useWaitlist.ts'
import { waitlistFor } from './waitlistRules.ts'

/**
 * Each change of the preview's key starts this wait over, so a run of quick edits leads to one dry
 * run instead of several.
 */
const PAUSE_MS = 250
/**
 * Infinity goes through `slice(0, …)` as the whole list, so "everyone" needs no case of its own.
 */
const REACH = { first: 1, first_3: 3, everyone: Infinity }
/** In a dry run. */
const SERVICE_TEXTS = ['ready', 'queued']
const PREVIEW_FAILED = 'Couldn’t check who this reaches. Try again.'

export interface OfferOpeningProps {
  calendarId: string
  calendarName: string
  /** Empty when no choice is offered. */
  calendarChoices: readonly { id: string; name: string }[]
  entries: readonly WaitlistEntry[]
  /**
   * When it's null or can't be parsed, the choices start with mode "week" instead of "slot".
   */
  slotStart: string | null
  onClose: () => void
  /**
   * The ids come from the answer to the offer, not from those whom the preview named.
   */
  onOffered: (ids: string[], result: OfferOpeningResult) => void
  /**
   * Called when a dry run or an offer comes back with nothing in it.
   */
  onOlderServer: () => void
}

interface Choices extends Pick<OfferOpeningRequest, 'who' | 'mode'> {
  calendarId: string
  /**
   * An index into `targets`, which is worked out again on each render. One past the end falls back
   * to the first target.
   */
  target: number
  /** "YYYY-MM-DDTHH:MM" on the practice's clock; absent until it is edited. */
  time?: string
  sms: boolean
  /** Until it is touched, it follows whether the people reached have an address. */
  email?: boolean
}

/** The dry run of a request, asked once the choices have rested. `key` names everything that changes its answer. */
function usePreview(request: OfferOpeningRequest | null, key: string, onOlderServer: () => void) {
  // Keeps one answer or one error with the key it was asked under, so that what belongs to earlier
  // choices can be told from what belongs to the present ones.
  const [last, setLast] = useState<{ key: string; preview?: OfferOpeningResult; error?: string } | null>(null)
  // An effect event sees the request and key of the latest render when the timer fires, which lets
  // the effect below depend on the key alone.
  const ask = useEffectEvent(async (isCurrent: () => boolean) => {
    if (!request) return
    try {
      const preview = await window.kivo.schedule.offerOpening({ ...request, dry_run: true })
      // A late answer is dropped: once the key has changed, `current` of the earlier run is false,
      // whichever of two calls returns first.
      if (isCurrent()) return preview ? setLast({ key, preview }) : onOlderServer()
    } catch (error) {
      // Just a refusal is shown in its own words. Storing the error also replaces the older
      // preview, so the two never stand side by side.
      const { kind, text } = failureOf(error, { failure: PREVIEW_FAILED })
      if (isCurrent()) setLast({ key, error: kind === 'refused' ? text : PREVIEW_FAILED })
    }
  })
  useEffect(() => {
    let current = true
    const timer = setTimeout(() => void ask(() => current), PAUSE_MS)
    // Runs when the key changes and on unmount. Clearing the timer stops a dry run that wasn't
    // asked yet; the flag discards one that is already on its way.
    return () => {
      current = false
      clearTimeout(timer)
    }
  }, [key])
  const isCurrent = last?.key === key
  return {
    shown: request ? last?.preview : undefined,
    isCurrent,
    error: isCurrent ? last.error : undefined,
    clear: () => setLast(null),
  }
}

export function useOfferOpening({ calendarId, entries, slotStart, onOffered, onOlderServer }: OfferOpeningProps) {
  const now = useNow().getTime()
  const zone = usePracticeZone()
  // Read once, on mount, so a later change of `slotStart` doesn't move it. NaN from a missing or
  // unreadable time becomes undefined.
  const [opening] = useState(() => Date.parse(slotStart ?? '') || undefined)
  const [choices, setChoices] = useState<Choices>({
    calendarId,
    target: 0,
    who: 'first',
    mode: opening ? 'slot' : 'week',
    sms: true,
  })
  const [result, setResult] = useState<OfferOpeningResult | null>(null)
  const [retries, setRetries] = useState(0)
  /** Those whose text was sent from this computer, by their entries' ids. */
  const [textedHere, setTextedHere] = useState<readonly string[]>([])

  const { who, mode, sms } = choices
  const openingText = momentText(opening ?? NaN, zone)
  const time = choices.time ?? openingText
  const targets = calendarTargets(choices.calendarId, waitlistFor(entries, 'all'))
  const target = targets[choices.target] ?? targets[0]
  const onTarget = target?.entries ?? []
  // Those already offered a time don't count towards the reach: with two waiting and one offered,
  // "first_3" reaches two.
  const reached = onTarget.filter(({ status }) => status === 'waiting').slice(0, REACH[who])
  const emailPaused = useEmailPaused() === true
  // A pause overrides even a choice made by hand. Until there is such a choice, one address among
  // the people reached is enough to turn email on.
  const email = !emailPaused && (choices.email ?? reached.some(({ client_email }) => client_email))
  const at = momentOfText(time, zone, opening)

  // Null stands for "no single time", and the checks against `now` let it pass.
  const wanted = mode === 'slot' ? at : null
  // While it can't be read, the offer asks once more.
  const { data: isOpen = true } = useLoad({
    key: ['schedule', 'isOfferOpen', target?.ids, mode, at],
    load: async () => !target || (await isOfferOpen(target.ids, wanted)),
    enabled: !result && target !== undefined && (wanted === null || wanted > now),
  })

  const request: OfferOpeningRequest | null =
    !result && target && (sms || email) && isOpen && (wanted === null || wanted > now)
      ? {
          ...target.ids,
          mode,
          ...(mode === 'slot' && { slot_start: new Date(at).toISOString() }),
          who,
          channels: { sms, email },
        }
      : null
  // The statuses are part of the key because the request doesn't name the people, though who still
  // waits changes the answer. `retries` only makes the key differ, so that the same request is
  // asked again.
  const key = JSON.stringify([request, onTarget.map(({ id, status }) => [id, status]), retries])
  const preview = usePreview(request, key, onOlderServer)
  // An older preview stays on screen, but only the preview of exactly these choices may be sent.
  const confirmed = preview.isCurrent ? preview.shown : undefined
  // NaN when no text has to wait, and a comparison with NaN is false, so no warning follows. With
  // texts held until 08:00, a chosen time of 08:45 gets the warning below and 09:00 doesn't.
  const waitUntil = Date.parse((sms && preview.shown?.texts_wait_until) || '')

  const owners = usePastOwners()
  /** The service texts the number with which they joined, which is somebody else's by now. */
  const movedOn = entries.filter(
    ({ id, client_phone, client_name, created_at }) =>
      preview.shown?.results.some((one) => one.id === id && SERVICE_TEXTS.includes(one.sms.status)) &&
      leaverOf(owners, client_phone, Date.parse(created_at ?? ''), client_name),
  )

  const sendOnce = useSendOnce<OfferOpeningResult | null>()
  const sending = useAction(
    (prepare?: () => Promise<Attempt<OfferOpeningResult | null>>) => sendOnce('offer', prepare),
    {
      check: ['schedule'],
      inline: true,
      failure: 'Couldn’t offer the time. Nothing was sent. Try again.',
      codes: {
        ...OFFER_STOPPED,
        NOT_DONE: 'The offer didn’t go through. Try again.',
        UNKNOWN: 'Kivo can’t tell whether the offer went out. Check before you send it again.',
      },
      onFailed: () => void reloadQueries(WAITLIST_KEY),
      onDone: (answer) => {
        if (!answer) return onOlderServer()
        setResult(answer)
        onOffered(
          answer.results.map(({ id }) => id),
          answer,
        )
      },
    },
  )
  const unsure = sending.failure?.kind === 'unknown'
  // Works on copies, so `result` keeps the answer as it came and only `standing` shows the later
  // texts.
  const withTextFromHere = (person: OfferedPerson): OfferedPerson =>
    textedHere.includes(person.id) ? { ...person, sms: { ...person.sms, status: 'sent' } } : person

  return {
    ...choices,
    time,
    zone,
    now,
    email,
    emailPaused,
    movedOn,
    choose: (fields: Partial<Choices>) => {
      // A preview of another calendar would name the wrong people, so it goes at once. After other
      // changes the old one stays until the next answer.
      if (fields.calendarId) preview.clear()
      // Fields that change together belong in one call, since each call builds on the choices of
      // its render.
      setChoices({ ...choices, ...fields })
    },
    targets,
    count: onTarget.length,
    opening: time === openingText ? opening : undefined,
    timeProblem:
      (at <= now && 'That time has passed.') ||
      (!isOpen && 'Clients can’t book that time: it’s taken, or closed.') ||
      (at < waitUntil + HOUR_MS && 'This text may reach them too late. Call them.'),
    weekProblem: mode === 'week' && !isOpen ? NO_TIME_OPEN : null,
    preview: preview.shown,
    previewError: preview.error,
    retryPreview: () => setRetries(retries + 1),
    reach: who === 'first' ? 1 : (confirmed?.offered ?? reached.length),
    result,
    markTexted: (id: string) => setTextedHere((ids) => [...ids, id]),
    /** How the offer stands, with what was sent from this computer since. */
    standing: result && { ...result, results: result.results.map(withTextFromHere) },
    busy: sending.busy,
    error: sending.error,
    unsure,
    // Passes no attempt to prepare, unlike `send`, which is withheld while the outcome is unknown.
    check: () => sending.run(),
    send:
      request && confirmed?.offered && onTarget.length > 0 && movedOn.length === 0 && !unsure
        ? () => sending.run(() => offerOpeningAttempt(request, confirmed, entries))
        : null,
  }
}
