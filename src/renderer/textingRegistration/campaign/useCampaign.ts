/*
 * Holds the state of one campaign registration and turns it into what the dialog shows. Stored
 * business details, the fee and the opt-in preview are read separately; texts, errors and blockers
 * are worked out again on each render from those reads and from what the person has typed.
 * Submitting passes a snapshot to submitCampaign, and its outcome comes back through apply, which
 * also handles the later check after a lost answer. The person's tick belongs to one fee, so
 * outcomes that put the fee in question clear it.
 */
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { useBusinessForm } from '#renderer/textingRegistration/useBusinessForm.ts'
import { useFreshRead } from '#renderer/textingRegistration/useFreshRead.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { businessDetailsErrors, specialtyOf, type PracticeSpecialty } from '#shared/practice/businessDetails.ts'
import { moneyWords } from '#shared/practice/moneyWords.ts'
import { useMounted } from '#ui/useMounted.ts'
import { useToast } from '#ui/useToast.ts'

import {
  applyPracticeInfo,
  EDITED_TEXTS,
  EMPTY_TEXTS,
  optInFieldsToSend,
  optInViewFrom,
  submitBlockers,
  templateOptIn,
  textErrorOf,
  type EditedText,
} from './campaignRules.ts'
import { CAMPAIGN_TEMPLATES } from './campaignTemplates.ts'
import { lookForSubmission, submitCampaign, type CampaignOutcome, type Submission } from './submitCampaign.ts'

export interface CampaignOf {
  line: Pick<LineRecord, 'id' | 'telnyx_number' | 'campaign_status' | 'campaign_status_reason'>
  onClose: () => void
  /** The campaign was submitted: the caller closes the dialog and reads its lines again. */
  onSubmitted: () => void
}

export type Campaign = ReturnType<typeof useCampaign>

/** One registration of a local number, from choosing the practice's type to paying. */
export function useCampaign({ line, onSubmitted }: CampaignOf) {
  const toast = useToast()
  const isOpen = useMounted()
  const business = useBusinessForm()
  const fee = useFreshRead(() => window.kivo.lines.getTextingFee(line.id))
  const preview = useFreshRead(() => window.kivo.lines.get10dlcOptInPreview(line.id))
  // Null until the person picks a type or asks to change it. Until then the step follows the
  // stored details: review with a saved type, otherwise pick.
  const [step, setStep] = useState<'pick' | 'review' | 'success' | null>(null)
  const [picked, setPicked] = useState<PracticeSpecialty | null>(null)
  /** These no longer follow the template. */
  const [kept, setKept] = useState<Partial<Record<EditedText, string>>>({})
  // Fields whose errors may show, since the person has left them or tried to submit.
  const [left, setLeft] = useState<readonly EditedText[]>([])
  const [confirmed, setConfirmed] = useState(false)
  const [unavailable, setUnavailable] = useState<string | null>(null)
  // True after a submission whose arrival couldn't be established. It blocks another one until a
  // check gives a different outcome.
  const [unsure, setUnsure] = useState(false)

  const onFile = business.stored.data
  const nameOnFile = onFile?.legal_name || onFile?.display_name || ''
  // A new practice types its name here, and the carriers refuse texts without one.
  const practiceName = nameOnFile || business.value.legal_name.trim()
  const phone = formatPhone(line.telnyx_number)
  // A stored type counts just when a name is on file too; otherwise the person is asked to pick.
  const savedSpecialty = nameOnFile ? specialtyOf(onFile?.specialty) : null
  const specialty = picked ?? savedSpecialty
  // A freshly picked custom type starts blank, while a custom type already on file gets its
  // template.
  const template =
    picked === 'custom' || !specialty
      ? EMPTY_TEXTS
      : applyPracticeInfo(CAMPAIGN_TEMPLATES[specialty], practiceName, phone)
  // Kept texts win, so a change of type or name rewrites just the fields not yet touched.
  const texts = { ...template, ...kept }
  const optInTemplate = templateOptIn(specialty, practiceName, phone)
  const optIn = optInViewFrom(preview)

  const registered = onFile?.brand_registered === true
  // Null means not known, 0 means free; the two must stay apart.
  const feeCents = fee.data?.fee_cents ?? null
  // Details of a registered brand aren't validated, as they aren't saved on submitting either.
  const blockers = submitBlockers({
    optIn,
    businessValid: registered || Object.keys(businessDetailsErrors(business.value)).length === 0,
    textsValid: EDITED_TEXTS.every((name) => !textErrorOf(name, texts[name], practiceName)),
    confirmed,
    fee: fee.failed ? 'failed' : feeCents === null ? 'loading' : 'known',
  })

  function keep(names: readonly EditedText[]) {
    // The earlier entries are spread last, so a text already kept isn't replaced. A field left
    // without typing is fixed at its current template text.
    setKept((before) => ({ ...Object.fromEntries(names.map((name) => [name, texts[name]])), ...before }))
    setLeft((before) => [...before, ...names])
  }

  function apply(outcome: CampaignOutcome) {
    // A lock closes the dialog even while it submits.
    if (!isOpen()) return ['submitted', 'alreadySubmitted'].includes(outcome.kind) ? onSubmitted() : undefined
    // Any outcome other than unsure lifts the lock.
    setUnsure(outcome.kind === 'unsure')
    switch (outcome.kind) {
      case 'submitted':
        return setStep('success')
      case 'alreadySubmitted':
        toast.info(outcome.message)
        return onSubmitted()
      case 'keptBack':
        return toast.warning(outcome.message)
      case 'feeChanged': {
        const { fee: next } = outcome
        // The tick was for the old amount. If the new fee came with the outcome it is shown at
        // once, otherwise it is read again.
        setConfirmed(false)
        if (next) fee.set(next)
        else fee.again()
        const change = next ? `changed to ${moneyWords(next.fee_cents)}` : 'changed'
        return toast.warning(`The registration fee ${change}. Please review and confirm again.`)
      }
      case 'inProgress':
        return toast.info('A submission for this line is already in progress. Check its status in a moment.')
      case 'unavailable':
        return setUnavailable(outcome.message ?? "Texting isn't available on this number. Calls and voicemail work.")
      case 'refused':
        if (outcome.confirmAgain) setConfirmed(false)
        return toast.error(outcome.message)
      case 'notArrived':
        // Nothing arrived, so a new attempt is allowed, but with a fresh fee and a fresh tick.
        setConfirmed(false)
        fee.again()
        return toast.warning('The registration wasn’t submitted. Check the fee and confirm again.')
      case 'unsure':
        return setConfirmed(false)
    }
  }

  const submit = useAction((submission: Submission) => submitCampaign(submission), { onDone: apply })
  // Shares apply with submit, so finding the campaign after a lost answer ends in the same success
  // step.
  const look = useAction(() => lookForSubmission(line.id), { onDone: apply })

  return {
    business,
    registered,
    fee,
    feeCents,
    optIn,
    optInTemplate,
    readOptInAgain: preview.again,
    step: step ?? (specialty ? 'review' : 'pick'),
    specialty,
    texts,
    confirmed,
    confirm: setConfirmed,
    blockers,
    unsure,
    look,
    submitting: submit.busy,
    typed: business.edited || Object.keys(kept).length > 0,
    unavailable:
      unavailable ??
      (fee.data?.texting_available === false
        ? "Texting isn't available on this number. Calls and voicemail work."
        : null),
    // Ticking the box shows the errors of all fields, even those not visited.
    errorOf: (name: EditedText) =>
      confirmed || left.includes(name) ? textErrorOf(name, texts[name], practiceName) : null,
    edit: (name: EditedText, text: string) => setKept((before) => ({ ...before, [name]: text })),
    leave: (name: EditedText) => keep([name]),
    pick: (next: PracticeSpecialty) => {
      setPicked(next)
      setStep('review')
    },
    pickAgain: () => setStep('pick'),
    // Keeps the texts before the checks, so a stopped attempt still brings up the errors. The fee
    // test also narrows the amount to a number, which the service then compares with its own.
    submit: () => {
      keep(EDITED_TEXTS)
      if (blockers.length > 0 || feeCents === null || unsure) return
      const edited = Object.fromEntries(EDITED_TEXTS.map((name) => [name, texts[name]]))
      submit.run({
        lineId: line.id,
        specialty: specialty === savedSpecialty ? null : specialty,
        saveBusiness: async () => (registered ? undefined : business.save()),
        content: { ...edited, ...optInFieldsToSend(optIn, optInTemplate) },
        feeCents,
      })
    },
  }
}
