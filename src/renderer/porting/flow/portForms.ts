import { accountHints, guideFor } from '#renderer/porting/guides/guideFor.ts'
import { sourceInfo, SOURCES } from '#renderer/porting/guides/sources.ts'
import { friendlyCarrier } from '#renderer/porting/portStages.ts'
import { formatPhone, toUsE164 } from '#shared/clients/phone.ts'
import type { PortRecord, PortUpdate } from '#shared/lines/porting.ts'
import { US_STATES } from '#shared/values/usStates.ts'

/** As typed. The account number and the PIN start empty, because the service never returns them. */
export interface AccountForm {
  carrierName: string
  accountNumber: string
  pin: string
  /** The account's main number. */
  btn: string
  /** Whether other numbers of the account stay with the carrier; null until answered. */
  otherNumbersStay: boolean | null
  /** Becomes the main number when the main number itself moves and others stay. */
  newBtn: string
}

export interface AddressForm {
  /** The name on the account. */
  entityName: string
  street: string
  extended: string
  city: string
  state: string
  postalCode: string
  /** Signs the letter of authorization. */
  authPersonName: string
  authPersonTitle: string
}

export type FieldErrors = Partial<Record<string, string>>

/** Where the practice says that the number is now. */
export interface SourceChoice {
  source: string | null
  variant: string | null
}

/** A field with a null text is sound. */
const errorsOf = (fields: Record<string, string | false | null>): FieldErrors =>
  Object.fromEntries(Object.entries(fields).filter(([, text]) => text)) as FieldErrors

export function accountFormFrom(port: PortRecord | null, fallbackBtn = ''): AccountForm {
  const details = port?.details
  return {
    carrierName: port?.carrier_name || friendlyCarrier(port?.carrier_name_detected),
    accountNumber: '',
    pin: '',
    btn: formatPhone(details?.btn || fallbackBtn),
    otherNumbersStay: details?.other_numbers_stay ?? null,
    newBtn: formatPhone(details?.new_billing_phone_number),
  }
}

export function addressFormFrom(port: PortRecord | null): AddressForm {
  const details = port?.details
  const address = details?.service_address
  return {
    entityName: details?.entity_name ?? '',
    street: address?.street ?? '',
    extended: address?.extended ?? '',
    city: address?.city ?? '',
    state: address?.state ?? '',
    postalCode: address?.postal_code ?? '',
    authPersonName: details?.auth_person_name ?? '',
    authPersonTitle: details?.auth_person_title ?? '',
  }
}

export const needsNewBtn = ({ otherNumbersStay, btn }: AccountForm, phone: string): boolean =>
  otherNumbersStay === true && toUsE164(btn) === toUsE164(phone)

interface PinRule {
  pinRequired?: boolean
  pinMessage?: string | undefined
}

export function validateAccount(
  form: AccountForm,
  port: Pick<PortRecord, 'phone_number' | 'wireless' | 'details'>,
  { pinRequired = false, pinMessage }: PinRule = {},
): FieldErrors {
  const { details, phone_number: phone } = port
  const newBtn = toUsE164(form.newBtn)
  return errorsOf({
    carrierName: form.carrierName.trim().length < 2 && 'Enter the name of the company you pay for this number.',
    accountNumber:
      !form.accountNumber.trim() && !details.account_number_set && 'Enter the account number from your bill.',
    pin:
      (port.wireless || pinRequired) &&
      !form.pin.trim() &&
      !details.pin_set &&
      (pinMessage ?? 'Mobile numbers need the transfer PIN from your carrier.'),
    btn: !toUsE164(form.btn) && "Enter the account's main phone number (10 digits).",
    otherNumbersStay: form.otherNumbersStay === null && 'Choose one.',
    newBtn:
      needsNewBtn(form, phone) &&
      (newBtn === null
        ? 'Enter the number that becomes the main number (10 digits).'
        : newBtn === toUsE164(phone) && "This has to be one of the numbers that stay, not the one you're moving."),
  })
}

export function accountPatch(form: AccountForm, phone: string): PortUpdate {
  const [accountNumber, pin] = [form.accountNumber.trim(), form.pin.trim()]
  return {
    carrier_name: form.carrierName.trim(),
    btn: toUsE164(form.btn) ?? form.btn,
    other_numbers_stay: form.otherNumbersStay === true,
    new_billing_phone_number: needsNewBtn(form, phone) ? toUsE164(form.newBtn) : null,
    ...(accountNumber && { account_number: accountNumber }),
    ...(pin && { pin }),
  }
}

/** Google Voice knows an account by its phone number, without the country code. */
export function accountNumberFor(source: string | null, typed: string): string {
  const phone = source === 'google_voice' && toUsE164(typed)
  return phone ? phone.slice(2) : typed
}

export const validateAddress = (form: AddressForm): FieldErrors =>
  errorsOf({
    entityName: form.entityName.trim().length < 2 && 'Enter the name on the account, as it appears on your bill.',
    street: !form.street.trim() && 'Enter the street address.',
    city: !form.city.trim() && 'Enter the city.',
    state: !Object.hasOwn(US_STATES, form.state) && 'Choose the state.',
    postalCode: !/^\d{5}(-\d{4})?$/.test(form.postalCode.trim()) && 'Enter a 5-digit ZIP code.',
    authPersonName: form.authPersonName.trim().split(/\s+/).length < 2 && "Enter the person's first and last name.",
  })

export const addressPatch = (form: AddressForm): PortUpdate => ({
  entity_name: form.entityName.trim(),
  auth_person_name: form.authPersonName.trim(),
  auth_person_title: form.authPersonTitle.trim() || null,
  service_address: {
    street: form.street.trim(),
    extended: form.extended.trim() || null,
    city: form.city.trim(),
    state: form.state,
    postal_code: form.postalCode.trim(),
  },
})

const PATCHED_BY: Record<string, (keyof PortUpdate)[]> = {
  carrierName: ['carrier_name'],
  btn: ['btn'],
  otherNumbersStay: ['other_numbers_stay', 'new_billing_phone_number'],
  newBtn: ['new_billing_phone_number'],
  entityName: ['entity_name'],
  authPersonName: ['auth_person_name'],
  street: ['service_address'],
  city: ['service_address'],
  state: ['service_address'],
  postalCode: ['service_address'],
}

const ADDRESS_PARTS = ['street', 'city', 'state', 'postalCode'] as const

/** An unfinished form: what can be saved of it, and the errors of what was filled in. Empty fields may wait. */
export function unfinished(
  form: AccountForm | AddressForm,
  patch: PortUpdate,
  errors: FieldErrors,
): { patch: PortUpdate; errors: FieldErrors } {
  const left = new Set(Object.keys(errors).flatMap((field) => PATCHED_BY[field] ?? []))
  const filled = new Set(
    Object.entries(form)
      .filter(([, value]) => typeof value === 'string' && value.trim())
      .map(([field]) => field),
  )
  // A service address is saved as a whole.
  if (ADDRESS_PARTS.some((part) => filled.has(part))) for (const part of ADDRESS_PARTS) filled.add(part)
  return {
    patch: Object.fromEntries(Object.entries(patch).filter(([field]) => !left.has(field as keyof PortUpdate))),
    errors: Object.fromEntries(Object.entries(errors).filter(([field]) => filled.has(field))),
  }
}

function hintsFor({ source, variant }: SourceChoice, port: PortRecord) {
  const phone = formatPhone(port.phone_number)
  return accountHints(guideFor(source, variant, { phone, fax: port.kind === 'fax' }), port, phone)
}

/** The source by whose name the request has its carrier. */
const sourceNamed = (carrier: string | null) =>
  SOURCES.find(({ carrierName }) => carrierName && carrierName === carrier)

/** The request still has the carrier of another source than the one chosen since. */
export function isFiledElsewhere({ source, carrier_name }: PortRecord): boolean {
  const filed = sourceNamed(carrier_name)
  const chosen = sourceInfo(source)
  return !!filed && !!chosen && filed !== chosen && (chosen.carrierName !== null || filed.id === 'google_voice')
}

/** By whom the form of a reopened request was filled in. */
export const filledBy = (port: PortRecord): SourceChoice => ({
  source: sourceNamed(port.carrier_name)?.id ?? port.source ?? null,
  variant: port.source_variant ?? null,
})

/** What a source filled in goes with it, unless someone has changed it. */
function withoutSource(form: AccountForm, port: PortRecord, source: SourceChoice): AccountForm {
  const { accountPrefill, otherNumbersDefault } = hintsFor(source, port)
  return {
    ...form,
    carrierName: form.carrierName === sourceInfo(source.source)?.carrierName ? '' : form.carrierName,
    accountNumber: form.accountNumber === accountPrefill ? '' : form.accountNumber,
    otherNumbersStay: form.otherNumbersStay === otherNumbersDefault ? null : form.otherNumbersStay,
  }
}

/** Fills in what is known of the chosen company. */
export function withSource(
  form: AccountForm,
  port: PortRecord,
  before: SourceChoice,
  chosen: SourceChoice,
): AccountForm {
  const isSame = before.source === chosen.source && before.variant === chosen.variant
  const own = isSame || !before.source ? form : withoutSource(form, port, before)
  const { accountPrefill, btnPrefill, otherNumbersDefault } = hintsFor(chosen, port)
  const detected = friendlyCarrier(port.carrier_name_detected)
  const carrierName = sourceInfo(chosen.source)?.carrierName
  const isFound = own.carrierName === detected
  return {
    ...own,
    carrierName: isFound || !own.carrierName.trim() ? (carrierName ?? '') : own.carrierName,
    accountNumber:
      own.accountNumber.trim() || port.details.account_number_set ? own.accountNumber : (accountPrefill ?? ''),
    btn: btnPrefill && (!own.btn.trim() || toUsE164(own.btn) === port.phone_number) ? btnPrefill : own.btn,
    otherNumbersStay: own.otherNumbersStay ?? otherNumbersDefault,
  }
}

/** An account number and a PIN that were saved for another company don't count as on file. */
export function withoutForeignAccount(port: PortRecord): PortRecord {
  if (!isFiledElsewhere(port)) return port
  const details = { ...port.details, account_number_set: false, account_number_last4: null, pin_set: false }
  return { ...port, details }
}
