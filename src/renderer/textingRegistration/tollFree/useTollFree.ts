/*
 * Runs one verification dialog, from the loaded record to a submission, and returns everything the
 * views show or call. The user's edits live in `form`; a check stores its result together with the
 * details it saw, and only a matching result without failures opens the way to submit. Checking,
 * previewing and submitting all save an unregistered business first. A submission ends in an
 * outcome, which `apply` turns into a view, a message or a withdrawn confirmation. Newer records
 * go up through `onRecord` and come back as `record`.
 */
import { useState } from 'react'

import { beforeSending } from '#renderer/data/reading/failure.ts'
import { readAsBase64 } from '#renderer/data/saving/readAsBase64.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { useBusinessForm } from '#renderer/textingRegistration/useBusinessForm.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { TollFreeCheck, TollFreeForm, TollFreeVerificationRecord } from '#shared/lines/textingRegistration.ts'
import { businessDetailsErrors } from '#shared/practice/businessDetails.ts'
import { moneyWords } from '#shared/practice/moneyWords.ts'
import { useMounted } from '#ui/useMounted.ts'
import { usePolling } from '#ui/usePolling.ts'
import { useToast } from '#ui/useToast.ts'

import { lookForVerification, submitTollFree, type TollFreeOutcome, type TollFreeSubmission } from './submitTollFree.ts'
import {
  consentFileProblem,
  hardBlockers,
  tollFreeContentOf,
  tollFreeFormErrors,
  tollFreeFormOf,
} from './tollFreeRules.ts'

/**
 * Ten reads three seconds apart give the fee about 30 seconds to appear before the dialog offers a
 * retry.
 */
const FEE_POLL_MS = 3000
const FEE_POLLS = 10

export interface TollFreeVerificationModalProps {
  line: Pick<LineRecord, 'id' | 'telnyx_number'>
  onClose: () => void
  /** The verification has changed: the caller reads its lines again. The dialog stays open. */
  onChanged: () => void
}

export interface TollFreeOf extends TollFreeVerificationModalProps {
  record: TollFreeVerificationRecord
  onRecord: (record: TollFreeVerificationRecord) => void
  business: ReturnType<typeof useBusinessForm>
}

export type TollFreeSetup = ReturnType<typeof useTollFree>

/** These may be repeated, so a lost answer is no more than a failure. */
const words = (failure: string) => ({ failure, codes: { UNKNOWN: failure } })

/** One opening of the dialog, from the loaded record on. */
export function useTollFree({ line, record, business, onRecord, onChanged }: TollFreeOf) {
  const { lines, system } = window.kivo
  const toast = useToast()
  const isOpen = useMounted()
  const [view, setView] = useState<'status' | 'form' | 'success'>(record.stage === 'new' ? 'form' : 'status')
  // Built once from the record at opening. Records read later don't touch the form, which would
  // otherwise overwrite what the user has typed. `typed` compares against this same object, so any
  // edit counts, even one that restores the old text.
  const [initial] = useState(() => tollFreeFormOf(record))
  const [form, setForm] = useState(initial)
  // Fields the user has been in. Their errors may show, while untouched ones stay quiet until
  // `showAll` is set by pressing the check button. A name may be in here twice, which changes
  // nothing.
  const [left, setLeft] = useState<readonly (keyof TollFreeForm)[]>([])
  const [showAll, setShowAll] = useState(false)
  const [confirmed, setConfirmed] = useState(false)
  const [unsure, setUnsure] = useState(false)
  const [result, setResult] = useState<{ key: string; checks: TollFreeCheck[] } | null>(null)
  const [feePolls, setFeePolls] = useState(0)

  const { registered } = record.business
  const errors = tollFreeFormErrors(form, line.telnyx_number)
  const formValid = Object.keys(errors).length === 0
  const businessValid =
    registered || Object.keys(businessDetailsErrors(business.value, { requireWebsite: true })).length === 0
  const blockers = hardBlockers(record)

  // A result counts for exactly the details that were checked.
  const key = JSON.stringify([form, business.value])
  const checks = result?.key === key ? result.checks : null
  // Warnings don't stop a submission, only failures do. No result at all counts as not passed.
  const passed = checks?.every(({ status }) => status !== 'fail') ?? false
  const fee = record.fee_cents

  // Resolves to null when the read fails, so callers must allow for that. The record is handed up
  // only while the dialog is open.
  async function readAgain(refresh = false): Promise<TollFreeVerificationRecord | null> {
    const next = await lines.getTollFreeVerification(line.id, refresh).catch(() => null)
    if (next && isOpen()) onRecord(next)
    return next
  }

  usePolling(
    async () => {
      // Counted before the read, so failed reads use up the limit too and polling ends after ten
      // in either case.
      setFeePolls((polls) => polls + 1)
      await readAgain()
    },
    FEE_POLL_MS,
    passed && fee === null && feePolls < FEE_POLLS,
  )

  /** What fails after the dialog has closed concerns nobody any more. */
  async function whileOpen<Result>(work: () => Promise<Result>): Promise<Result | null> {
    try {
      const done = await work()
      // Null stands for "closed meanwhile", which is why the onDone handlers below test their
      // value before using it.
      return isOpen() ? done : null
    } catch (error) {
      if (isOpen()) throw error
      return null
    }
  }

  const saveBusiness = async () => (registered ? undefined : business.save())

  const check = useAction(
    () =>
      whileOpen(async () => {
        await beforeSending(saveBusiness())
        // `key` is the one from when the check began. If the user edits while it runs, the result
        // comes back under the old key and is not shown for the new details.
        return { key, ...(await lines.checkTollFreeVerification(line.id, tollFreeContentOf(form))) }
      }),
    { ...words("Couldn't check the details. Please try again."), onDone: (found) => found && setResult(found) },
  )
  const mayCheck = blockers.length === 0 && formValid && businessValid && !check.busy

  const preview = useAction(
    () =>
      whileOpen(async () => {
        await beforeSending(saveBusiness())
        const { url } = await lines.publishOptInPage(
          line.id,
          form.opt_in_methods,
          form.privacy_policy_url.trim() || null,
        )
        // Not awaited: the page should open without waiting for the record, and readAgain catches
        // a failed read itself.
        void readAgain()
        if (isOpen()) await system.openExternal(url)
      }),
    words("Couldn't open your opt-in page. Please try again."),
  )

  /** Adds or removes the consent form. When the answer got lost, the record tells whether that went through. */
  async function changeConsentForm(isAdded: boolean, work: () => Promise<void>): Promise<void> {
    // Turns the failure into a value, so that the record is read after success and failure alike
    // before deciding.
    const failed = await work().then(
      () => null,
      (error: unknown) => ({ error }),
    )
    const next = await readAgain()
    // The failure is dropped when the record shows the wanted state. For a removal whose answer
    // was lost, `consent_form` is null, which equals `isAdded` = false, so nothing is thrown. If
    // the record can't be read, the failure stands.
    if (failed && (!next || (next.consent_form !== null) !== isAdded)) throw failed.error
  }

  const upload = useAction(
    (file: File) =>
      whileOpen(async () => {
        const form = { content_type: file.type, data_b64: await readAsBase64(file) }
        await changeConsentForm(true, () => lines.uploadConsentForm(line.id, form))
        return true
      }),
    {
      ...words("Couldn't upload the form. Please try again."),
      onDone: (stored) => stored && toast.success('Blank consent form added to your opt-in page.'),
    },
  )
  const removeConsent = useAction(
    () => whileOpen(() => changeConsentForm(false, () => lines.deleteConsentForm(line.id))),
    words("Couldn't remove the form."),
  )

  async function apply(outcome: TollFreeOutcome) {
    const submitted = outcome.kind === 'submitted' || outcome.kind === 'alreadySubmitted'
    // Stands before the check for a closed dialog, because the caller's list of lines has to be
    // renewed in either case.
    if (submitted) onChanged()
    // A lock closes the dialog even while it submits.
    if (!isOpen()) return
    // Set on each outcome, so any definite answer, including one from `look`, lifts the lock on
    // submitting.
    setUnsure(outcome.kind === 'unsure')
    switch (outcome.kind) {
      case 'submitted':
      case 'alreadySubmitted':
        // Awaited so that the status view doesn't open with the record from before the submission.
        await readAgain()
        if (outcome.kind === 'submitted') return setView('success')
        toast.info(outcome.message)
        return setView('status')
      case 'feeChanged':
      case 'notArrived': {
        // The confirmation was given for a fee that may no longer hold. Clearing it blocks
        // submitting until the user has seen the new amount.
        setConfirmed(false)
        const next = await readAgain()
        if (outcome.kind === 'notArrived')
          return toast.warning('The details weren’t submitted. Check the fee and confirm again.')
        const change = typeof next?.fee_cents === 'number' ? `is now ${moneyWords(next.fee_cents)}` : 'changed'
        return toast.warning(`The fee ${change}. Please review and confirm again.`)
      }
      case 'precheckFailed':
        setConfirmed(false)
        // The service found a failure that the earlier result didn't show, so a new check fetches
        // the current list for display.
        return check.run()
      case 'inProgress':
        return toast.info('A submission for this number is already in progress. Check its status in a moment.')
      case 'refused':
        if (outcome.confirmAgain) setConfirmed(false)
        toast.error(outcome.message, outcome.seconds ? { seconds: outcome.seconds } : {})
        return void (await readAgain())
      case 'unsure':
        return setConfirmed(false)
    }
  }

  // `submission` is fixed at the press of the button. As submitTollFree doesn't reject, each
  // result reaches `apply`, failures included.
  const submit = useAction((submission: TollFreeSubmission) => submitTollFree(submission), { onDone: apply })
  const look = useAction(() => lookForVerification({ lineId: line.id, submittedAt: record.submitted_at }), {
    onDone: apply,
  })
  const refresh = useAction(async () => {
    const next = await readAgain(true)
    if (!next) toast.error("Couldn't load texting setup. Check your connection and try again.")
    else if (next.status !== record.status) onChanged()
  })

  return {
    record,
    business,
    registered,
    view,
    form,
    blockers,
    checks,
    passed,
    confirmed,
    unsure,
    formValid,
    businessValid,
    mayCheck,
    maySubmit: mayCheck && passed && confirmed && fee !== null && !unsure,
    /** The service has been asked long enough. */
    feeFailed: feePolls >= FEE_POLLS,
    // Setting the count back to 0 also makes the polling condition true again, which is what
    // restarts the reads.
    askFeeAgain: () => setFeePolls(0),
    typed: form !== initial || business.edited,
    check: { busy: check.busy, run: () => (setShowAll(true), mayCheck && check.run()) },
    preview,
    removeConsent,
    uploading: upload.busy,
    refresh,
    look,
    confirm: setConfirmed,
    // Merges into the latest form, not the one of this render, so two edits in quick succession
    // both survive.
    edit: (fields: Partial<TollFreeForm>) => setForm((before) => ({ ...before, ...fields })),
    leave: (name: keyof TollFreeForm) => setLeft((before) => [...before, name]),
    errorOf: (name: keyof TollFreeForm) => ((showAll || left.includes(name)) && errors[name]) || false,
    // The type and size are judged before the file is read, so an unsuitable one costs no reading
    // or upload.
    upload: (file: File) => {
      const problem = consentFileProblem(file)
      if (problem) toast.error(problem)
      else upload.run(file)
    },
    // Drops the earlier result, so details sent back by the carriers have to be checked again
    // before they are resubmitted.
    openForm: () => {
      setResult(null)
      setView('form')
    },
    showStatus: () => setView('status'),
    submit: {
      busy: submit.busy,
      // The 0 satisfies the type; `maySubmit` already requires a known fee. `submittedAt` is the
      // time before this submission, against which a lost answer is later compared.
      run: () =>
        submit.run({
          lineId: line.id,
          saveBusiness,
          content: tollFreeContentOf(form),
          feeCents: fee ?? 0,
          submittedAt: record.submitted_at,
        }),
    },
  }
}
