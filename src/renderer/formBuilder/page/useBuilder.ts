/*
 * Joins the parts of the form builder into one object for the screen. The document hook holds the
 * content with its history and draft, the place hook holds what is selected and shown, and the
 * hooks for elements, dragging and publishing are handed functions of both. Code that runs later,
 * such as the preview and the steps around publishing, reads `latest()` instead of `doc`, which
 * belongs to a single drawing. Publishing and unpublishing can each be stopped by a question
 * beforehand, and a successful publishing is followed by notices about the booking hours.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import { useConfirmNeeded } from '#renderer/data/needs/useNeeds.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { noBookingQuestion } from '#renderer/formBuilder/noBookingQuestion.tsx'
import { useMayUnpublish } from '#renderer/formBuilder/useMayUnpublish.tsx'
import type { BuilderDocument } from '#renderer/formspec/edit/builderDocument.ts'
import { elementOf } from '#renderer/formspec/edit/elements.ts'
import { previewSpec } from '#renderer/formspec/edit/preview.ts'
import { outsidePageHours } from '#renderer/lines/hours/bookedOutside.ts'
import { useTellBookedOutside } from '#renderer/lines/hours/BookedOutsideLine.tsx'
import { openWhenClosed } from '#renderer/lines/hours/closeDays.ts'
import type { FormRow } from '#shared/forms/forms.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import { linkedCalendarId } from '#shared/schedule/bookingStep.ts'
import { dayNames } from '#shared/time/day.ts'
import { useMounted } from '#ui/useMounted.ts'
import { useToast } from '#ui/useToast.ts'

import type { OpenedForm } from './openForm.ts'
import { problemsOf } from './problems.ts'
import { useBuilderData } from './useBuilderData.ts'
import { useBuilderDocument } from './useBuilderDocument.ts'
import { useBuilderDrag } from './useBuilderDrag.ts'
import { useBuilderPlace } from './useBuilderPlace.ts'
import { useElementActions } from './useElementActions.ts'
import { usePublish } from './usePublish.ts'

export interface BuilderOptions {
  opened: OpenedForm
  row: FormRow
  otherSlugs: string[]
  /** Reads the form's row again. */
  refresh: () => Promise<void>
  onNavigate: (path: string) => void
}

const PREVIEW_FAILED = 'The preview couldn’t open. Try again.'

/** Undo and redo from anywhere but a field, which has its own. */
function useUndoKeys(undo: () => void, redo: () => void) {
  // An effect event sees the newest `undo` and `redo`, although the listener below is added just
  // once.
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    // With Shift held the key arrives as 'Z', hence the lower case.
    if (!(event.metaKey || event.ctrlKey) || event.key.toLowerCase() !== 'z') return
    // Returns before `preventDefault`, or the browser's own undo inside the field would be lost.
    if (event.target instanceof Element && event.target.closest('input, textarea, [contenteditable="true"]')) return
    event.preventDefault()
    if (event.shiftKey) redo()
    else undo()
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKey(event)
    window.addEventListener('keydown', listener)
    return () => window.removeEventListener('keydown', listener)
  }, [])
}

/** The whole state of an open form, for whichever layout shows it. */
export function useBuilder({ opened, row, otherSlugs, refresh, onNavigate }: BuilderOptions) {
  const toast = useToast()
  const confirmNeeded = useConfirmNeeded()
  const tellBookedOutside = useTellBookedOutside()
  const mayUnpublish = useMayUnpublish()
  const document = useBuilderDocument(opened)
  const place = useBuilderPlace()
  const data = useBuilderData(row.name)
  const [share, setShare] = useState<'share' | 'website' | null>(null)
  const { doc, edit, latest } = document
  const problems = problemsOf(doc, data.problemContext)

  // These actions know nothing of the rail or the views; they get just the functions of `place`
  // that they need.
  const elements = useElementActions({
    latest,
    edit,
    booking: data.booking,
    selectedId: place.selectedId,
    select: place.select,
    showForm: () => place.set({ view: 'form' }),
  })
  const dragging = useBuilderDrag({ latest, elements, select: place.select })
  const publishing = usePublish({
    row,
    document,
    problems,
    lists: data.lists,
    calendars: data.booking.calendars,
    practiceName: data.practice.name,
    select: place.select,
    reveal: place.reveal,
    refresh,
  })
  useUndoKeys(document.undo, document.redo)

  /** A copy, and edits that were begun earlier, lack the days that were closed meanwhile. */
  function nameClosedDays() {
    const { hours } = data.booking
    // Nothing is named while the practice's hours are unknown, or if the form has no booking step
    // with hours of its own.
    const step = ownHoursStep(latest())
    if (!hours || !step) return
    const open = openWhenClosed(step.scheduling_config, hours)
    if (open.length === 0) return
    // The step is selected first, so that its settings are at hand when the warning appears.
    place.select(step.id)
    toast.warning(`Clients can book on ${dayNames(open)}, when the practice is closed.`)
  }

  const isMounted = useMounted()
  const preview = useAction(
    async () => {
      // Read when the action runs, so the preview shows unpublished edits too.
      const { spec, theme, title, intro } = latest()
      const form = {
        title,
        description: intro,
        form_spec: previewSpec(spec, title, intro, data.booking.calendars),
        theme_spec: theme,
      }
      // The service builds the page from what is sent here; the published form isn't touched.
      const { preview_url } = await window.kivo.forms.preview(form)
      // Whoever has left the form, or locked Kivo, no longer expects a page in the browser.
      if (isMounted()) await window.kivo.system.openExternal(preview_url)
    },
    { failure: PREVIEW_FAILED, codes: { UNKNOWN: PREVIEW_FAILED } },
  )
  const unpublish = useAction(() => window.kivo.forms.setEnabled(row.form_id, false), {
    failure: 'The form couldn’t be unpublished. Try again.',
    check: refresh,
    onDone() {
      toast.success('Unpublished. Clients can’t open it now.')
      return refresh()
    },
  })

  return {
    ...publishing,
    // Stands after the spread of `publishing` and so replaces its `publish`, which is called from
    // within.
    publish: async () => {
      // Asks only if a live form would lose its booking step: published with one, now without. A
      // form that isn't enabled, or never had a step, goes straight on.
      const stopsBooking = row.is_enabled && isBookable(document.published) && !isBookable(latest())
      const booking = { kind: 'bookingStep', id: row.form_id } as const
      const mayPublish = !stopsBooking || (await confirmNeeded(booking, noBookingQuestion(row)))
      // A refusal ends here as false, and nothing is sent.
      const isPublished = mayPublish && (await publishing.publish())
      // Publishing takes a while, and a selection or warning would be out of place once the form
      // was left.
      if (isPublished && isMounted()) nameClosedDays()
      const [before, now] = [ownHoursStep(opened.published), ownHoursStep(latest())]
      // Needs a booking step with its own hours on both sides; if one was added, removed or linked
      // to a line's calendar, there are no two sets of hours to compare. Not awaited, so the
      // caller gets its result at once.
      if (isPublished && before && now)
        void tellBookedOutside(outsidePageHours(row.name, before.scheduling_config, now.scheduling_config))
      return isPublished
    },
    row,
    otherSlugs,
    refresh,
    onNavigate,
    document,
    doc,
    edit,
    // Replaces the spec alone; the theme, name and texts come from the latest document.
    editSpec: (spec: FormSpec) => edit({ ...latest(), spec }),
    place,
    /** Undone, an added element is selected no longer. */
    selected: elementOf(doc.spec, place.selectedId),
    data,
    problems,
    // Gives the first problem of an element, even if it has several.
    problemOf: (id: string) => problems.find((problem) => problem.id === id)?.text ?? null,
    elements,
    dragging,
    preview: preview.run,
    // The question comes first, and `unpublish.run` isn't reached unless it is answered with yes.
    unpublish: async () => {
      if (await mayUnpublish(row)) unpublish.run()
    },
    share,
    setShare,
    goBack: () => onNavigate('/forms/my-forms'),
  }
}

/** The booking step, unless it offers a line's calendar. */
function ownHoursStep({ spec }: BuilderDocument) {
  // Takes the first booking step. If that one is linked to a calendar the result is null, even if
  // another followed.
  const step = spec.elements.find(({ type }) => type === 'scheduling')
  return step?.type === 'scheduling' && !linkedCalendarId(step.scheduling_config) ? step : null
}

/**
 * Counts a step linked to a line's calendar as well, unlike `ownHoursStep`, since clients can book
 * through either.
 */
const isBookable = ({ spec }: BuilderDocument) => spec.elements.some(({ type }) => type === 'scheduling')

export type Builder = ReturnType<typeof useBuilder>
