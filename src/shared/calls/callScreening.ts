/*
 * Turns untyped screening data into the shapes the app works with. Settings go through
 * `normalizeScreeningState` and `normalizeScreeningConfig`, which replace unknown values with
 * defaults. Results from a log or from storage both end in `screeningResult`, which gives null
 * when neither part holds a known action. The ringing card is built separately, from its own raw
 * record.
 */
import { isRecordObject, listOf, oneOf, recordOf } from '#shared/values/read.ts'

export const ACTIONS = ['ring', 'voicemail', 'end'] as const
const METHODS = ['press_1', 'say_name'] as const
/**
 * "unclear" can only be a result; a category can't be set to it.
 */
const RESULT_ACTIONS = [...ACTIONS, 'unclear'] as const

/**
 * Built-in categories don't count towards this; own ones past the tenth are dropped in the order
 * given.
 */
export const MAX_CUSTOM = 10
export const NAME_MAX = 40
export const DESCRIPTION_MAX = 120

type ScreeningAction = (typeof ACTIONS)[number]
type ScreeningMethod = (typeof METHODS)[number]

export interface ScreeningCategory {
  id: string
  name: string
  description: string
  action: ScreeningAction
  builtin: boolean
}

/** How a line asks its callers before it rings. The service does the asking. */
export interface ScreeningConfig {
  enabled: boolean
  /** "ai" sorts callers into categories; "basic" asks for a key or a name. */
  mode: 'ai' | 'basic'
  basic: { method: ScreeningMethod }
  /**
   * What happens to a caller who fits no category; "end" isn't offered here and reads as "ring".
   */
  unclear_action: 'ring' | 'voicemail'
  /** Whether the person who answers hears the category first. */
  whisper: boolean
  categories: ScreeningCategory[]
}

export interface ScreeningState {
  config: ScreeningConfig
  greeting: { practice_name: string; text: string }
  /** An older service offers screening by AI alone. */
  modes: boolean
}

/** What screening did with one call. */
export interface CallScreening {
  action: (typeof RESULT_ACTIONS)[number]
  seconds: number | null
  category_id: string | null
  label: string | null
  /**
   * The words themselves, unlike the setting of the same name, which is a switch.
   */
  whisper?: string
  mode?: 'basic'
  method?: ScreeningMethod | null
  caller_left?: true
}

/** What the ringing card says of it. */
export interface RingingScreening {
  label: string
  whisper: string | null
  method?: 'say_name'
}

/**
 * The order here is the order in which settings list them. `oneOf` narrows each action from a
 * plain string to the union type.
 */
export const DEFAULT_CATEGORIES: readonly ScreeningCategory[] = [
  { id: 'current_clients', name: 'Current clients', description: 'Already seeing someone here', action: 'ring' },
  {
    id: 'new_clients',
    name: 'New or prospective clients',
    description: 'Asking about becoming a client',
    action: 'ring',
  },
  {
    id: 'other_providers',
    name: 'Other providers',
    description: 'Doctors, hospitals, pharmacies, referrals',
    action: 'ring',
  },
  { id: 'personal', name: 'Personal calls', description: 'For someone on your team. It asks who.', action: 'ring' },
  {
    id: 'insurance_billing',
    name: 'Insurance and billing',
    description: 'Insurers, claims and billing companies',
    action: 'voicemail',
  },
  { id: 'sales', name: 'Sales and recruiters', description: 'Vendors, recruiters, surveys', action: 'voicemail' },
  { id: 'spam', name: 'Robocalls and spam', description: 'Recorded and junk calls', action: 'end' },
].map((category) => ({ ...category, action: oneOf(ACTIONS, category.action) ?? 'ring', builtin: true }))

const BUILTIN_IDS = DEFAULT_CATEGORIES.map((category) => category.id)

/**
 * Anything but a string becomes empty, so callers can fall back with `||`. Trimming comes before
 * the cut.
 */
const str = (value: unknown, max = 500) => (typeof value === 'string' ? value.trim().slice(0, max) : '')

/**
 * Copies each category, so that editing the returned settings can't alter the shared defaults.
 */
export function defaultScreeningConfig(): ScreeningConfig {
  return {
    enabled: false,
    mode: 'basic',
    basic: { method: 'press_1' },
    unclear_action: 'ring',
    whisper: true,
    categories: DEFAULT_CATEGORIES.map((category) => ({ ...category })),
  }
}

function categoryFrom(value: unknown): ScreeningCategory | null {
  const raw = recordOf(value)
  const id = str(raw.id, 100)
  const usual = DEFAULT_CATEGORIES.find((category) => category.id === id)
  // A known id makes a category built-in even if the record doesn't say so.
  const builtin = raw.builtin === true || usual !== undefined
  // An empty name falls back to the usual one. An own category has none to fall back to and is
  // dropped.
  const name = str(raw.name, builtin ? 500 : NAME_MAX) || usual?.name
  if (!name) return null
  return {
    id,
    name,
    description: str(raw.description, builtin ? 1000 : DESCRIPTION_MAX) || (usual?.description ?? ''),
    action: oneOf(ACTIONS, raw.action) ?? usual?.action ?? 'ring',
    builtin,
  }
}

/** The built-in categories in their fixed order, then the practice's own. */
export function normalizeScreeningConfig(raw: unknown): ScreeningConfig {
  // No record at all gives "basic" mode, whereas a record that merely lacks `mode` reads as "ai"
  // below.
  if (!isRecordObject(raw)) return defaultScreeningConfig()
  const { enabled, mode, basic, unclear_action, whisper, categories } = raw
  // Only a missing list brings the defaults back. An empty one stays empty, so categories that
  // were removed don't return.
  const given = Array.isArray(categories)
    ? listOf(categories).flatMap((one) => categoryFrom(one) ?? [])
    : DEFAULT_CATEGORIES.map((category) => ({ ...category }))
  // An unknown mode reads as "basic". If a built-in id occurs twice, the first entry wins.
  return {
    enabled: enabled === true,
    mode: mode === undefined || mode === 'ai' ? 'ai' : 'basic',
    basic: { method: oneOf(METHODS, recordOf(basic).method) ?? 'press_1' },
    unclear_action: unclear_action === 'voicemail' ? 'voicemail' : 'ring',
    whisper: whisper !== false,
    categories: [
      ...BUILTIN_IDS.flatMap((id) => given.find((one) => one.id === id) ?? []),
      ...given.filter((one) => !one.builtin).slice(0, MAX_CUSTOM),
    ],
  }
}

export function normalizeScreeningState(raw: unknown): ScreeningState {
  const { config, greeting } = recordOf(raw)
  const { practice_name, text } = recordOf(greeting)
  // `modes` has to look at the raw config, because the normalized one has a mode in every case.
  return {
    config: normalizeScreeningConfig(config),
    greeting: { practice_name: str(practice_name, 200), text: str(text, 1000) },
    modes: 'mode' in recordOf(config),
  }
}

/**
 * The plain part says what happened; the part sealed to the line says who called: a label, a name and the whisper text.
 */
export function screeningResult(plain: unknown, sealed: unknown, callerLeft: unknown): CallScreening | null {
  const [open, secret] = [recordOf(plain), recordOf(sealed)]
  // The plain part's action wins; the sealed one counts only if the plain one is missing or
  // unknown.
  const action = oneOf(RESULT_ACTIONS, open.action) ?? oneOf(RESULT_ACTIONS, secret.action)
  if (!action) return null
  const length = typeof open.seconds === 'number' ? open.seconds : secret.seconds
  // Whole seconds: 12.5 becomes 13, 0 stays 0, and a negative or non-finite length becomes null.
  const seconds = typeof length === 'number' && Number.isFinite(length) && length >= 0 ? Math.round(length) : null
  const left = callerLeft === true ? { caller_left: true as const } : {}
  // Basic screening sorts nobody into a category, so the sealed part's label, category and whisper
  // are left out.
  if (open.mode === 'basic')
    return {
      action,
      seconds,
      category_id: null,
      label: null,
      mode: 'basic',
      method: oneOf(METHODS, open.method),
      ...left,
    }
  const label = str(secret.label, 80)
  const person = str(secret.personal_for, 60)
  const whisper = str(secret.whisper, 120)
  // "Personal call" and "Dana" become "Personal call for Dana"; a label that already has the name
  // stays as it is. A name without a label gives null.
  return {
    action,
    seconds,
    category_id: str(secret.category_id, 100) || null,
    label: label && person && !label.includes(person) ? `${label} for ${person}` : label || null,
    ...(whisper ? { whisper } : {}),
    ...left,
  }
}

/** A stored result reads back as it was. */
export function parseScreeningColumn(json: unknown): CallScreening | null {
  if (typeof json !== 'string' || !json) return null
  try {
    const stored = recordOf(JSON.parse(json))
    const { label, category_id, whisper } = stored
    // The stored object serves as the plain part, and three of its fields stand in for the sealed
    // one. `personal_for` isn't among them, since the label already took it in.
    return screeningResult(stored, { label, category_id, whisper }, stored.caller_left)
  } catch {
    // Text that isn't valid JSON counts as no result.
    return null
  }
}

/** Undefined when the log says nothing of screening: what is stored stays. */
export function screeningFromLog(
  holder: Readonly<Record<string, unknown>>,
  sealed: Record<string, unknown> | null,
): CallScreening | null | undefined {
  // Null doesn't count as silence: it goes on and yields null unless the sealed part has a known
  // action. A sealed part alone is enough to go on.
  if (holder.screening === undefined && !sealed) return undefined
  return screeningResult(holder.screening, sealed, holder.screening_caller_left)
}

/**
 * Null for a record of any other type, which `screeningFromLog` takes as no sealed part.
 */
export function sealedScreening(opened: unknown): Record<string, unknown> | null {
  const record = recordOf(opened)
  return record.type === 'call_screening' ? record : null
}

/**
 * "Sales" becomes "Sales calling", but "Personal calls" stays, whatever its case.
 */
const whisperWords = (label: string): string => (/^personal call/i.test(label) ? label : `${label} calling`)

export function ringingScreening(raw: unknown): RingingScreening | null {
  const { mode, method, action, ...given } = recordOf(raw)
  // In basic mode a card appears only for callers asked to say their name, and not if they go to
  // voicemail. It has no label, so `method` tells it apart.
  if (mode === 'basic')
    return method === 'say_name' && action !== 'voicemail' ? { label: '', whisper: null, method: 'say_name' } : null
  const label = str(given.label, 80)
  if (!label) return null
  // `whisper` may be a switch or the text: true builds the words from the label, a string is used
  // as given, and anything else gives null.
  return { label, whisper: (given.whisper === true ? whisperWords(label) : str(given.whisper, 120)) || null }
}
