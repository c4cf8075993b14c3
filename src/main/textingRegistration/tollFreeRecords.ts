/*
 * Turns unchecked service answers about toll-free verification into records of a fixed shape. Each
 * field is read on its own, so one with the wrong type falls back by itself and doesn't spoil the
 * rest. The contact defaults, the content and the defaults go through the same form reader, which
 * omits fields where the main reader fills them.
 */
import {
  OPT_IN_METHODS,
  TOLL_FREE_STAGES,
  TOLL_FREE_TEXTS,
  tollFreeStage,
  type TollFreeCheck,
  type TollFreeForm,
  type TollFreeVerificationRecord,
} from '#shared/lines/textingRegistration.ts'
import {
  isRecordObject,
  listOf,
  numberOrNull,
  oneOf,
  recordOf,
  textOf,
  textOrNull,
  textsIn,
} from '#shared/values/read.ts'

/**
 * For these, null counts as a text that was stated to be empty, so it replaces the value
 * underneath. In other fields null means that nothing was said.
 */
const MAY_BE_EMPTY = ['help_message', 'optin_message', 'privacy_policy_url']

/** Leaves out what the service doesn't say, so that it can be laid over other values. */
function formFieldsOf(value: unknown): Partial<TollFreeForm> | null {
  // Null says that there is no form at all, while a form without usable fields gives an empty
  // object. The caller keeps the two apart for content and defaults, but not for contact_defaults.
  if (!isRecordObject(value)) return null
  const texts = TOLL_FREE_TEXTS.flatMap((name) => {
    const text = value[name] === null && MAY_BE_EMPTY.includes(name) ? '' : value[name]
    return typeof text === 'string' ? [[name, text] as const] : []
  })
  // Unknown methods are dropped singly. If none is left the key is omitted, so the methods
  // underneath survive; an empty list of image URLs, by contrast, is kept and does replace them.
  const methods = textsIn(value.opt_in_methods).flatMap((method) => oneOf(OPT_IN_METHODS, method) ?? [])
  return {
    ...Object.fromEntries(texts),
    ...(methods.length > 0 && { opt_in_methods: methods }),
    ...(Array.isArray(value.opt_in_image_urls) && { opt_in_image_urls: textsIn(value.opt_in_image_urls) }),
  }
}

export function tollFreeVerificationOf(answer: unknown): TollFreeVerificationRecord {
  const record = recordOf(answer)
  const options = recordOf(record.options)
  const form = recordOf(record.consent_form)
  const status = textOrNull(record.status)
  // A stage that isn't known is worked out from the status. The flags need a literal true, so a
  // missing can_submit reads as false.
  return {
    status,
    stage: oneOf(TOLL_FREE_STAGES, record.stage) ?? tollFreeStage(status),
    reason: textOrNull(record.reason),
    submitted_at: textOrNull(record.submitted_at),
    can_submit: record.can_submit === true,
    message: textOrNull(record.message),
    fee_cents: numberOrNull(record.fee_cents),
    blockers: listOf(record.blockers).map((blocker) => {
      const { code, message } = recordOf(blocker)
      return { code: textOf(code), message: textOf(message) }
    }),
    business: { registered: recordOf(record.business).registered === true },
    options: {
      use_cases: textsIn(options.use_cases),
      volumes: textsIn(options.volumes),
      use_case_default: textOf(options.use_case_default),
      volume_default: textOf(options.volume_default),
    },
    contact_defaults: formFieldsOf(record.contact_defaults) ?? {},
    content: formFieldsOf(record.content),
    defaults: formFieldsOf(record.defaults),
    consent_text: textOf(record.consent_text),
    opt_in_page_url: textOf(record.opt_in_page_url),
    consent_form: isRecordObject(record.consent_form)
      ? { bytes: numberOrNull(form.bytes) ?? 0, content_type: textOf(form.content_type) }
      : null,
  }
}

/** Null when the answer holds no checks, which must not pass for a clean result. */
export function tollFreeChecksOf(answer: unknown): TollFreeCheck[] | null {
  const { checks } = recordOf(answer)
  if (!Array.isArray(checks) || checks.length === 0) return null
  return checks.map((check) => {
    const { id, status, title, detail } = recordOf(check)
    // A status new to this code becomes a warning, so it is shown neither as passed nor as failed.
    const known = oneOf(['pass', 'warn', 'fail'], status) ?? 'warn'
    return { id: textOf(id), status: known, title: textOf(title), detail: textOf(detail) }
  })
}
