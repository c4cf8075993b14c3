/*
 * Turns untyped service answers into the port-in types, field by field, so that the callers never
 * handle raw values. The three exported readers return null when the value that identifies the
 * result is missing, and the caller treats that as unreadable or drops the row. Other gaps are
 * filled per field with a null, a false or a fallback word. Field names stay as the service spells
 * them, which lets a finished `PortRecord` pass through `portFromApi` a second time.
 */
import {
  PORT_STAGES,
  type LetterState,
  type LoaPreview,
  type PortCheck,
  type PortComment,
  type PortCorrection,
  type PortDetails,
  type PortRecord,
  type ProofState,
  type ServiceAddress,
} from '#shared/lines/porting.ts'
import {
  booleanOrNull,
  isRecordObject,
  listOf,
  oneOf,
  recordOf,
  textOf,
  textOrNull,
  textsIn,
} from '#shared/values/read.ts'

/**
 * Null stands for no address at all; an object with gaps still gives an address, whose parts may
 * be unfilled.
 */
function addressFrom(value: unknown): ServiceAddress | null {
  if (!isRecordObject(value)) return null
  return {
    street: textOf(value.street),
    extended: textOrNull(value.extended),
    city: textOf(value.city),
    state: textOf(value.state),
    postal_code: textOf(value.postal_code),
  }
}

/**
 * Always gives an object, even when the service sends no details, so callers can read its fields
 * without a null check.
 */
function detailsFrom(value: unknown): PortDetails {
  const row = recordOf(value)
  // The account number and the PIN are represented by flags and, for the account, the last four
  // characters; no field here holds either in full.
  return {
    entity_name: textOrNull(row.entity_name),
    auth_person_name: textOrNull(row.auth_person_name),
    auth_person_title: textOrNull(row.auth_person_title),
    btn: textOrNull(row.btn),
    service_address: addressFrom(row.service_address),
    account_number_set: row.account_number_set === true,
    account_number_last4: textOrNull(row.account_number_last4),
    pin_set: row.pin_set === true,
    pin_saved_at: textOrNull(row.pin_saved_at),
    other_numbers_stay: booleanOrNull(row.other_numbers_stay),
    new_billing_phone_number: textOrNull(row.new_billing_phone_number),
    authorized_username: textOrNull(row.authorized_username),
  }
}

/**
 * Null means that no letter was sent along, which differs from a letter with `signed` false.
 */
function letterFrom(value: unknown): LetterState | null {
  if (!isRecordObject(value)) return null
  return {
    signed: value.signed === true,
    stale: value.stale === true,
    typed_name: textOrNull(value.typed_name),
    signed_at: textOrNull(value.signed_at),
    signed_by_email: textOrNull(value.signed_by_email),
  }
}

function proofFrom(value: unknown): ProofState | null {
  if (!isRecordObject(value)) return null
  // An unfamiliar document type is left out of the result instead of being passed on, so a present
  // `document_type` is either `bill` or `screenshot`.
  const kind = oneOf(['bill', 'screenshot'], value.document_type)
  return {
    uploaded: value.uploaded === true,
    filename: textOrNull(value.filename),
    uploaded_at: textOrNull(value.uploaded_at),
    ...(kind && { document_type: kind }),
  }
}

function correctionFrom(value: unknown): PortCorrection {
  const row = recordOf(value)
  // The flags are true only for a literal `true`; the text "true" or the number 1 reads as false.
  return {
    code: textOf(row.code),
    title: textOf(row.title),
    fix: textOf(row.fix),
    step: textOrNull(row.step),
    carrier_action: row.carrier_action === true,
    no_action: row.no_action === true,
    detail: textOrNull(row.detail),
  }
}

/**
 * Only the exact word `transfer_team` marks the other side. Everything else, a missing sender
 * included, becomes `you`, and the search for a lost comment in `portInCore.ts` matches on that
 * word.
 */
function commentFrom(value: unknown): PortComment {
  const row = recordOf(value)
  return {
    id: textOf(row.id),
    body: textOf(row.body),
    from: row.from === 'transfer_team' ? row.from : 'you',
    created_at: textOrNull(row.created_at),
  }
}

/**
 * Takes one row of a list as well as the record of a single answer.
 */
export function portFromApi(value: unknown): PortRecord | null {
  const row = recordOf(value)
  const port_id = textOrNull(row.port_id)
  const phone_number = textOrNull(row.phone_number)
  // These two are the only fields a record can't do without. An empty text is refused like a
  // missing one.
  if (!port_id || !phone_number) return null
  // Flags need a literal `true`, so a missing `can_cancel` or `ready_to_submit` offers nothing.
  // `source` and `source_variant` appear only if the service sent the key, which keeps "not sent"
  // apart from a null.
  return {
    port_id,
    phone_number,
    display_name: textOf(row.display_name),
    kind: row.kind === 'fax' ? 'fax' : 'voice',
    status: textOf(row.status),
    // A newer service's stage: the request is under way, and nobody is asked to do anything about it.
    stage: oneOf(PORT_STAGES, row.stage) ?? 'with_carrier',
    carrier_name: textOrNull(row.carrier_name),
    carrier_name_detected: textOrNull(row.carrier_name_detected),
    number_type: textOf(row.number_type),
    wireless: row.wireless === true,
    toll_free: row.toll_free === true,
    messaging_capable: row.messaging_capable === true,
    ...('source' in row && { source: textOrNull(row.source) }),
    ...('source_variant' in row && { source_variant: textOrNull(row.source_variant) }),
    pin_required: row.pin_required === true,
    exception_at: textOrNull(row.exception_at),
    details: detailsFrom(row.details),
    loa: letterFrom(row.loa),
    bill: proofFrom(row.bill),
    missing: textsIn(row.missing),
    ready_to_submit: row.ready_to_submit === true,
    corrections: listOf(row.corrections).map(correctionFrom),
    changes_since_exception: textsIn(row.changes_since_exception),
    corrections_sent_at: textOrNull(row.corrections_sent_at),
    foc_date: textOrNull(row.foc_date),
    support_key: textOrNull(row.support_key),
    messaging_port_status: textOrNull(row.messaging_port_status),
    can_cancel: row.can_cancel === true,
    cancel_blocked_reason: textOrNull(row.cancel_blocked_reason),
    line_id: textOrNull(row.line_id),
    completion_error: textOrNull(row.completion_error),
    last_team_comment_at: textOrNull(row.last_team_comment_at),
    comments: listOf(row.comments).map(commentFrom),
    created_at: textOf(row.created_at),
    created_by: textOf(row.created_by),
    submitted_at: textOrNull(row.submitted_at),
    updated_at: textOf(row.updated_at),
    answer_subs: textsIn(row.answer_subs),
    owner_sub: textOrNull(row.owner_sub),
    emergency_address_id: textOrNull(row.emergency_address_id),
  }
}

/**
 * Without a phone number the check is unreadable and `ask` throws. A missing `portable` reads as
 * false, so a number is never called portable unless the service says so.
 */
export function portCheckFromApi(value: unknown): PortCheck | null {
  const row = recordOf(value)
  const phone_number = textOrNull(row.phone_number)
  if (!phone_number) return null
  return {
    phone_number,
    portable: row.portable === true,
    reason: textOrNull(row.reason),
    message: textOrNull(row.message),
    number_type: textOf(row.number_type),
    wireless: row.wireless === true,
    toll_free: row.toll_free === true,
    carrier_name: textOrNull(row.carrier_name),
    messaging_capable: row.messaging_capable === true,
    fast_portable: row.fast_portable === true,
  }
}

/**
 * The name to sign as is required, because a letter can't be signed properly without it; the
 * paragraphs are whatever texts `textsIn` finds.
 */
export function loaPreviewFromApi(value: unknown): LoaPreview | null {
  const { must_sign_as, paragraphs } = recordOf(value)
  const signer = textOrNull(must_sign_as)
  return signer ? { must_sign_as: signer, paragraphs: textsIn(paragraphs) } : null
}
