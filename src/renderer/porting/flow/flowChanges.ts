// What each step checks, and what it saves.
import { toUsE164 } from '#shared/clients/phone.ts'
import type { PortRecord, PortUpdate } from '#shared/lines/porting.ts'
import { lowerFirst } from '#shared/values/words.ts'

import { fixRowsOf, guideOf, hintsOf } from './flowView.ts'
import type { Flow, FlowLook } from './portFlow.ts'
import {
  accountNumberFor,
  accountPatch,
  addressPatch,
  unfinished,
  validateAccount,
  validateAddress,
  type FieldErrors,
} from './portForms.ts'
import { hasSignature, sameSignerName } from './signature.ts'

/**
 * Chosen by the kind of number, except that the “lineOnly” look takes its own text whatever the
 * kind.
 */
const LINE_NAME = {
  voice: 'Give the line a name, like “Front desk”.',
  fax: 'Give the fax number a name, like “Office fax”.',
  lineOnly: 'Give the line a name, like "Main office".',
}

const SIGNING_WORDS: Record<FlowLook, { typed: (name: string) => string; signature: string }> = {
  guided: {
    typed: (name) => `Must be ${name}, the authorized person.`,
    signature: 'Draw your signature, or choose “Use my typed name”.',
  },
  // A getter, because an object literal can't refer to itself while it is being built. It relies
  // on being read as a property of `SIGNING_WORDS`.
  get plain() {
    return this.guided
  },
  lineOnly: {
    typed: (name) => `Type the authorized person's name: ${name}.`,
    signature: 'Draw your signature in the box, or choose "Use my typed name".',
  },
}

function accountProblems(flow: Flow & { port: PortRecord }): FieldErrors {
  const hints = hintsOf(flow)
  const isGoogle = guideOf(flow)?.source === 'google_voice'
  return validateAccount(flow.forms.account, flow.port, {
    pinRequired: hints?.pinRequired ?? false,
    pinMessage:
      hints && isGoogle ? `Google Voice needs your ${hints.pinLabel.toLowerCase()} for the transfer.` : undefined,
  })
}

/**
 * The three checks are independent, so one attempt can report all of them. Strokes matter only in
 * the “drawn” style; a signature made from the typed name needs none.
 */
function letterProblems({ look, letter }: Flow): FieldErrors {
  const { preview, typedName, style, strokes, consent } = letter
  const words = SIGNING_WORDS[look]
  const signer = preview?.must_sign_as ?? ''
  return {
    ...(!sameSignerName(typedName, signer) && { typed: words.typed(signer) }),
    ...(style === 'drawn' && !hasSignature(strokes) && { signature: words.signature }),
    ...(!consent && { consent: 'Tick the box to confirm.' }),
  }
}

/** A correction may stay empty if its field has changed since the carrier sent the request back. */
function fixProblems(flow: Flow & { port: PortRecord }): FieldErrors {
  // Only corrections with an inline field can be missing here. Text made of spaces counts as
  // empty.
  const missing = fixRowsOf(flow).flatMap(({ help: { inline } }) => {
    const isDone = !inline || flow.forms.fixes[inline.field]?.trim()
    return isDone || flow.port.changes_since_exception.includes(inline.field)
      ? []
      : [[inline.field, `Enter the ${lowerFirst(inline.label)} first.`] as const]
  })
  return Object.fromEntries(missing)
}

/** What keeps the step from being left. */
export function problemsOf(flow: Flow): FieldErrors {
  const { port, forms, step, kind, look } = flow
  if (!port) {
    return {
      ...(!toUsE164(forms.phone) && { phone: 'Enter a 10-digit US phone number.' }),
      ...(forms.name.trim().length < 2 && { name: LINE_NAME[look === 'lineOnly' ? look : kind] }),
    }
  }
  const started = { ...flow, port }
  // Comes before the steps, because the list of corrections keeps a `step` underneath that isn't
  // on screen and must not be validated.
  if (flow.view === 'fix') return fixProblems(started)
  if (step === 'account') return accountProblems(started)
  if (step === 'address') return validateAddress(forms.address)
  return step === 'loa' ? letterProblems(flow) : {}
}

/** A direct line's owner goes with the first update, so that it isn't lost with an unfinished request. */
function ownerChange({ port, forms, kind }: Flow): PortUpdate {
  // Empty for a fax number, before there is a port, and when the owner is already the saved one,
  // so it can be spread into any update.
  return kind === 'voice' && port && forms.owner !== port.owner_sub ? { owner_sub: forms.owner } : {}
}

export function accountChange(flow: Flow & { port: PortRecord }): PortUpdate {
  const { port, forms } = flow
  const { account_number: number, ...rest } = accountPatch(forms.account, port.phone_number)
  // Sent only if the guide's hints ask for a passcode and something was typed. An empty field is
  // left out and doesn't erase what is on file; the account number is treated the same way.
  const passcode = hintsOf(flow)?.passcode && forms.passcode.trim()
  return {
    ...rest,
    ...(number && { account_number: accountNumberFor(guideOf(flow)?.source ?? null, number) }),
    ...(passcode && { account_passcode: passcode }),
    ...ownerChange(flow),
  }
}

/**
 * Unlike the passcode, an emptied username is sent as null. It is left out only when the hints
 * don't ask for one.
 */
export const addressChange = (flow: Flow): PortUpdate => ({
  ...addressPatch(flow.forms.address),
  ...(hintsOf(flow)?.username && { authorized_username: flow.forms.username.trim() || null }),
  ...ownerChange(flow),
})

export const sourceChange = (flow: Flow): PortUpdate => ({
  ...(flow.picked.source && { source: flow.picked.source, source_variant: flow.picked.variant }),
  ...ownerChange(flow),
})

/** `me` is the person at the screen, who answers too; null while the staff list isn't known. */
export function lineChange({ port, forms, kind }: Flow, me: string | null): PortUpdate {
  if (kind !== 'voice') return {}
  const { people, owner, addressId } = forms
  // The set removes duplicates and the filter removes a missing person or owner: with me “a”,
  // people “a” and “b” and no owner, “a” and “b” answer. An empty list is not sent.
  const answering = [...new Set([me, ...people, owner])].filter((userId) => userId !== null)
  // The address goes along even when it is null. A null owner is sent only if the port has an
  // owner to remove.
  return {
    ...(answering.length > 0 && { answer_subs: answering }),
    emergency_address_id: addressId,
    ...((owner || port?.owner_sub) && { owner_sub: owner }),
  }
}

/**
 * Fields left blank are omitted. A `btn` that can't be read as a US number is sent as typed,
 * trimmed, so the entry isn't lost.
 */
export function fixChange(flow: Flow): PortUpdate {
  const { pin, account_number: number, btn } = flow.forms.fixes
  return {
    ...(pin?.trim() && { pin: pin.trim() }),
    ...(number?.trim() && { account_number: accountNumberFor(flow.port?.source ?? null, number.trim()) }),
    ...(btn?.trim() && { btn: toUsE164(btn) ?? btn.trim() }),
  }
}

/** What an unfinished step holds, for whoever closes it, and the errors of what was filled in wrongly. */
export function heldChange(flow: Flow, me: string | null): { patch: PortUpdate; errors: FieldErrors } {
  const { port, forms, opened, step, view } = flow
  if (!port || view === 'sent') return { patch: {}, errors: {} }
  const owner = ownerChange(flow)
  if (view === 'fix') return { patch: { ...owner, ...fixChange(flow) }, errors: {} }
  // Compared by reference: `goTo` puts the same object into `opened` and `forms`, so they are
  // equal until the forms are replaced. An untouched form then saves nothing but a changed owner.
  if (forms === opened || view !== 'form') return { patch: owner, errors: {} }
  if (step === 'account') {
    const started = { ...flow, port }
    return unfinished(forms.account, accountChange(started), accountProblems(started))
  }
  if (step === 'address') return unfinished(forms.address, addressChange(flow), validateAddress(forms.address))
  return { patch: step === 'review' ? lineChange(flow, me) : owner, errors: {} }
}
