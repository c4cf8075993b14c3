/*
 * Takes the builder's document to the service that holds published forms, and settles what happens
 * when someone else has published in the meantime. `publish` runs the steps in order: `isReady`
 * stops at a known problem, `build` makes and validates the spec, `send` delivers it, and then the
 * document is marked as published and the row is read again. While `answerNewer` is not null,
 * `send` is waiting for it, so the caller has to call it with a choice before `publish` can
 * finish. `lastSent` outlives a failed attempt, which lets the next one recognise its own work.
 */
import { useRef, useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { failureOf } from '#renderer/data/reading/failure.ts'
import { syncSubscribeNames } from '#renderer/formBuilder/inspector/subscribeEdits.ts'
import { newestForm } from '#renderer/formBuilder/newestForm.ts'
import type { BuilderDocument } from '#renderer/formspec/edit/builderDocument.ts'
import { sameValue } from '#renderer/formspec/edit/elements.ts'
import { previewSpec } from '#renderer/formspec/edit/preview.ts'
import type { MailingList } from '#shared/email/mailingLists.ts'
import type { FormRow, FormToPublish } from '#shared/forms/forms.ts'
import { validateFormSpec } from '#shared/formspec/formSpecSchema.ts'
import type { BookingCalendar } from '#shared/schedule/bookingStep.ts'
import { recordOf } from '#shared/values/read.ts'
import { finishBeforeLeaving } from '#ui/beforeLeaving.ts'
import { useToast } from '#ui/useToast.ts'

import type { NewerVersionChoice } from './NewerVersionDialog.tsx'
import { openedForm } from './openForm.ts'
import { firstToMend, type BuilderProblem } from './problems.ts'
import type { SettingsSection } from './rail.ts'
import type { BuilderDocumentState } from './useBuilderDocument.ts'

interface PublishOptions {
  row: FormRow
  document: BuilderDocumentState
  problems: readonly BuilderProblem[]
  lists: readonly MailingList[]
  calendars: readonly BookingCalendar[] | null
  practiceName: string
  select: (id: string) => void
  reveal: (section: SettingsSection) => void
  /** Reads the form's row again. */
  refresh: () => Promise<void>
}

const FAILURES = {
  failure: 'The form couldn’t be published. Try again.',
  codes: { UNKNOWN: 'Kivo can’t tell whether the form was published. Publish again to make sure.' },
}

/** Checks the form, and gives it to clients. */
export function usePublish(options: PublishOptions) {
  const { row, document, problems, lists, calendars, practiceName, select, reveal, refresh } = options
  const toast = useToast()
  /** Ends the question whether to replace a newer version, while it is open. */
  const [answerNewer, setAnswerNewer] = useState<((choice: NewerVersionChoice) => void) | null>(null)
  const [publishing, setPublishing] = useState(false)
  // A ref changes at once, while `publishing` changes only with the next render. A second call
  // before that render is therefore still turned away.
  const busy = useRef(false)
  /** What the last attempt sent, which may have arrived although it failed. */
  const lastSent = useRef<object | null>(null)

  function isReady(): boolean {
    // Only one problem is told at a time. It leads to its element if it has an id, and otherwise
    // to its settings section.
    const problem = firstToMend(problems)
    if (!problem) return true
    toast.error(problem.toast)
    if (problem.id !== null) select(problem.id)
    else if (problem.section) reveal(problem.section)
    return false
  }

  // Gives back the spec to send, or null once the person has been told. Validation looks at the
  // built spec, with the list names synced and the calendars put in, because that is what goes
  // out.
  function build({ spec, name, title, intro }: BuilderDocument) {
    const built = previewSpec({ ...syncSubscribeNames(spec, lists, practiceName), name }, title, intro, calendars)
    const checked = validateFormSpec(built)
    if (checked.success) return built
    // Only the first issue counts. A path such as ['elements', 3, 'label'] selects
    // `spec.elements[3]`, which relies on the built spec keeping the elements in the document's
    // order. A path that leads elsewhere selects nothing.
    const [part, index] = checked.error.issues[0]?.path ?? []
    const faulty = part === 'elements' && typeof index === 'number' ? spec.elements[index] : undefined
    if (faulty) select(faulty.id)
    toast.error('Something in this form isn’t finished. Check the highlighted question.')
    return null
  }

  // React calls a function given to a state setter as an updater, so the outer arrow is needed to
  // have the inner one stored and not run. The promise stays pending until that stored function is
  // called.
  const askAboutNewer = () =>
    new Promise<NewerVersionChoice>((resolve) =>
      setAnswerNewer(() => (choice: NewerVersionChoice) => {
        setAnswerNewer(null)
        resolve(choice)
      }),
    )

  // Handles its own failures with a toast, so an error here doesn't reach `publish` and isn't
  // reported there as a failed publishing.
  async function openPublished({ form_id }: FormRow) {
    try {
      const [newest, config] = await Promise.all([newestForm(form_id), window.kivo.forms.getConfig(form_id)])
      const { published, version } = openedForm(newest, config, null)
      document.takePublished(published, version)
      toast.info('This is the published version. Undo brings your changes back.')
    } catch (error) {
      toast.error(failureOf(error, { failure: 'The published version couldn’t be opened. Try again.' }).text)
    }
  }

  /** A newer version on the service is replaced only if the person says so, or if an earlier attempt put it there. */
  async function send(doc: BuilderDocument, form_spec: BuilderDocument['spec']) {
    const { form_id } = row
    const input = {
      name: doc.name.trim(),
      public_title: doc.title.trim(),
      public_description: doc.intro.trim(),
      form_spec,
      theme_spec: doc.theme,
    }
    // The caller gets the promise that can still reject. `finishBeforeLeaving` gets one with the
    // failure swallowed, as it only has to know when the request is over.
    function put(form: FormToPublish) {
      const sent = window.kivo.forms.publish(form_id, form)
      // Signing out between its steps would leave the form half published.
      finishBeforeLeaving(sent.catch(() => {}))
      return sent
    }
    // Has to be read before the next line overwrites it. Say attempt one sends A and fails
    // although A arrived. Attempt two sends B and is refused for a newer version; the service
    // holds A, which equals `before`, so B replaces it without a question.
    const before = lastSent.current
    lastSent.current = form_spec
    try {
      return await put({ ...input, config_version: document.version.current })
    } catch (error) {
      if (failureOf(error).code !== 'NEWER_VERSION') throw error
      const current = await window.kivo.forms.getConfig(form_id)
      // The service's answer is a separate object, so the two are compared by value.
      const isOwn = before !== null && sameValue(recordOf(current?.form_spec), before)
      const choice = isOwn ? 'mine' : await askAboutNewer()
      if (choice === 'theirs') await openPublished(row)
      // The second `put` leaves out `config_version`, since the first was refused over it. Any
      // choice but 'mine' gives null, which means that nothing was published.
      return choice === 'mine' ? put(input) : null
    }
  }

  async function publish(): Promise<boolean> {
    if (busy.current || !isReady()) return false
    // Read once, so that building, sending and marking all concern the same state of the document,
    // even if the person goes on typing during the request.
    const doc = document.latest()
    const spec = build(doc)
    if (!spec) return false
    // Taken before the first await, to be asked after it. If the session has changed by then, the
    // result touches neither the document nor the screen.
    const isCurrent = sameSession()
    busy.current = true
    setPublishing(true)
    try {
      const answer = await send(doc, spec)
      if (!answer || !isCurrent()) return false
      document.markPublished(doc, { ...doc, spec }, answer.config_version ?? undefined)
      toast.success(row.is_enabled ? 'Changes published' : 'Published. Clients can open it now.')
      // Clients have the form by now, whatever becomes of this.
      await refresh()
      return true
    } catch (error) {
      if (!isCurrent()) return false
      toast.error(failureOf(error, FAILURES).text)
      // A colleague may have deleted the form, and then no other try helps.
      void refresh()
      return false
    } finally {
      // The early returns above come before `busy` is set and stay outside this `try`, so a call
      // that was turned away can't clear the flag of the one still running.
      busy.current = false
      setPublishing(false)
    }
  }

  return { publish, publishing, answerNewer }
}
