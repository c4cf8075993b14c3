// One function for each type of question. Ids are stored with every submission, so they never change.
import { withEmailDefaults, withPhoneDefaults } from '#shared/formspec/elementTypes.ts'
import type { ChoiceOption, ElementOf } from '#shared/formspec/formSpec.ts'

/**
 * These name the positional `required` argument of the field functions, so that a call reads
 * `textField(id, label, REQUIRED)`.
 */
export const REQUIRED = true
export const OPTIONAL = false

/** For values that aren't whole numbers: an object lists those first, whatever its order. */
export const choices = (labels: Record<string, string>): ChoiceOption[] =>
  Object.entries(labels).map(([value, label]) => ({ value, label }))

export const yesNoOptions = choices({ yes: 'Yes', no: 'No' })
export const contactMethodOptions = choices({ phone: 'Phone', email: 'Email' })
export const daysOptions = choices({
  mon: 'Mon',
  tue: 'Tue',
  wed: 'Wed',
  thu: 'Thu',
  fri: 'Fri',
  sat: 'Sat',
  sun: 'Sun',
})
export const timeOfDayOptions = choices({ morning: 'Morning', afternoon: 'Afternoon', evening: 'Evening' })
/**
 * Whole-number keys come out of `Object.entries` in ascending order, so a scale written from 5
 * down to 1 would still be listed from 1 to 5. The option values are strings, '1' to '5'.
 */
export const ratingOptions = choices({ 1: '1', 2: '2', 3: '3', 4: '4', 5: '5' })
export const frequencyOptions = choices({ never: 'Never', monthly: 'Monthly', weekly: 'Weekly', daily: 'Daily' })
export const symptomScaleOptions = choices({
  0: '0 - Not at all',
  1: '1 - Several days',
  2: '2 - More than half the days',
  3: '3 - Nearly every day',
})

/**
 * `Type` keeps the literal, so `written('text')` returns elements whose `type` is 'text' and not
 * just any string. Without a placeholder the key is absent from the element instead of undefined,
 * because spreading `false` adds nothing. An empty string is still kept.
 */
function written<Type extends 'text' | 'textarea' | 'number'>(type: Type) {
  return (id: string, label: string, required = OPTIONAL, placeholder?: string) => ({
    id,
    type,
    label,
    required,
    ...(placeholder !== undefined && { placeholder }),
  })
}

const plain =
  <Type extends 'date' | 'time' | 'checkbox' | 'toggle'>(type: Type) =>
  (id: string, label: string, required = OPTIONAL) => ({ id, type, label, required })

/**
 * The options come before `required` here, so the flag is the fourth argument and not the third as
 * in `plain`.
 */
const choice =
  <Type extends 'select' | 'radio' | 'checkbox_group'>(type: Type) =>
  (id: string, label: string, options: ChoiceOption[], required = OPTIONAL) => ({ id, type, label, required, options })

export const textField = written('text')
export const textareaField = written('textarea')
export const numberField = written('number')
export const dateField = plain('date')
export const timeField = plain('time')
export const checkboxField = plain('checkbox')
export const toggleField = plain('toggle')
export const selectField = choice('select')
export const radioField = choice('radio')
export const checkboxGroupField = choice('checkbox_group')

/**
 * Required unless the caller says otherwise, unlike a checkbox, which starts as optional.
 */
export const consentField = (id: string, label: string, required = REQUIRED): ElementOf<'consent'> => ({
  id,
  type: 'consent',
  label,
  required,
})

/**
 * Required by default, so a signature that may stay empty needs an explicit OPTIONAL, as the
 * second guardian's does.
 */
export const signatureField = (id: string, label: string, required = REQUIRED): ElementOf<'signature'> => ({
  id,
  type: 'signature',
  label,
  required,
})

/**
 * The email defaults are spread last and win over a key of the same name set above them.
 */
export const emailField = (
  id: string,
  label = 'Email',
  required = REQUIRED,
  placeholder?: string,
): ElementOf<'email'> => ({
  id,
  type: 'email',
  label,
  required,
  ...(placeholder !== undefined && { placeholder }),
  ...withEmailDefaults(),
})

/**
 * The country comes last, so setting it means filling the earlier arguments too:
 * `phoneField('cell', 'Cell', OPTIONAL, undefined, 'CA')`. The undefined placeholder is then left
 * out.
 */
export const phoneField = (
  id: string,
  label = 'Phone',
  required = OPTIONAL,
  placeholder?: string,
  country = 'US',
): ElementOf<'phone'> => ({
  id,
  type: 'phone',
  label,
  required,
  ...(placeholder !== undefined && { placeholder }),
  ...withPhoneDefaults(country),
})

export const nameField = (id: string, label: string, required = REQUIRED): ElementOf<'name'> => ({
  id,
  type: 'name',
  label,
  required,
  parts: ['first', 'last'],
})

export const addressField = (id: string, label: string, required = OPTIONAL): ElementOf<'address'> => ({
  id,
  type: 'address',
  label,
  required,
  parts: ['line1', 'line2', 'city', 'state', 'postal', 'country'],
})
