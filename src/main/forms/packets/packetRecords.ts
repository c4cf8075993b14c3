/*
 * Turns untyped packet, form and assignment rows of the service into typed values, and builds the
 * body that saves a packet. Odd or missing fields get a fallback instead of an error. For a save,
 * `mergeItems` can combine an edited list with the stored one, and `packetPutBody` lays a patch
 * over the stored row, running the items through `normalizeItems` again so that they are numbered
 * without gaps. The functions are pure and share only two constant lists.
 */
import { timeOf } from '#main/forms/sent/sentRecords.ts'
import type { Packet, PacketFormOption, PacketItem, PacketPatch, PacketStats } from '#shared/forms/packets.ts'
import { CONTROL_TYPES } from '#shared/formspec/elementTypes.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { mergeList } from '#shared/values/mergeList.ts'
import { listOf, nonBlankOrNull, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

const INPUT_TYPES = new Set([...CONTROL_TYPES, 'scheduling'])
/**
 * These are written back only where the stored value is a boolean, so a flag that the service
 * never set isn't invented by a save.
 */
const LOOK_FLAGS = ['show_practice_branding', 'show_kivo_branding', 'show_hosted_header']

/**
 * Numeric text counts as a number and fractions are cut off, so '2.7' gives 2. Without a usable
 * number the place in the list is taken.
 */
function placeOf(given: unknown, position: number): number {
  return Math.trunc(numberOrNull(typeof given === 'string' ? Number(given) : given) ?? position)
}

/** Each form once, in the order of `order_index`, renumbered from 0. */
export function normalizeItems(value: unknown): PacketItem[] {
  const items = new Map<string, PacketItem>()
  for (const [position, entry] of listOf(value).map(recordOf).entries()) {
    const form_id = textOrNull(entry.form_id) ?? textOrNull(entry.formId)
    // The first entry of a form wins. Skipped entries still count in `position`.
    if (!form_id || items.has(form_id)) continue
    // Only an explicit false makes a form optional; a missing or null `required` counts as
    // required.
    items.set(form_id, {
      form_id,
      required: entry.required !== false,
      order_index: placeOf(entry.order_index ?? entry.order, position),
      title_override: nonBlankOrNull(entry.title_override),
      description_override: nonBlankOrNull(entry.description_override),
    })
  }
  // The sort is stable, so equal places keep their incoming order: a at 5, b at 2 and c without a
  // place (position 2) become b 0, c 1, a 2.
  return [...items.values()]
    .sort((one, other) => one.order_index - other.order_index)
    .map((item, order_index) => ({ ...item, order_index }))
}

/**
 * Accepts older or alternative keys such as `id` and `title` where the main one is absent.
 * Anything but a true `enabled` reads as disabled.
 */
export function normalizePacket(value: unknown): Packet {
  const row = recordOf(value)
  return {
    bundle_id: textOf(row.bundle_id ?? row.id),
    name: textOrNull(row.name) ?? textOrNull(row.title) ?? 'Untitled packet',
    description: nonBlankOrNull(row.description),
    slug: nonBlankOrNull(row.slug) ?? nonBlankOrNull(row.bundle_slug),
    enabled: row.enabled === true,
    hosted_url: nonBlankOrNull(row.hosted_url),
    items: normalizeItems(row.items),
    items_loaded: true,
    updated_at: timeOf(row.updated_at) || null,
  }
}

/** Makes the change from `before` to `after` in the stored forms, so that what a colleague changed meanwhile stays. */
export function mergeItems(before: PacketItem[], after: PacketItem[], stored: PacketItem[]): PacketItem[] {
  // Indexed by form, so that the three versions of one form can be compared.
  const [old, own, theirs] = [before, after, stored].map((items) => new Map(items.map((item) => [item.form_id, item])))
  const idsIn = (items: PacketItem[]) => items.map(({ form_id }) => form_id)
  return mergeList(idsIn(before), idsIn(after), idsIn(stored)).flatMap((id, order_index) => {
    const [was, now] = [old?.get(id), own?.get(id)]
    // The stored item is the base, which keeps its overrides. Our own item serves only for a form
    // that the stored packet lacks.
    const item = theirs?.get(id) ?? now
    // `required` is ours only if we changed it: true before, false after and true stored gives
    // false, but true before, true after and false stored stays false. For a form that we added,
    // `was` is undefined, so our value counts.
    const required = now && now.required !== was?.required ? now.required : item?.required
    return item && required !== undefined ? { ...item, required, order_index } : []
  })
}

/** A PUT replaces the whole packet, so everything that the patch leaves alone is written back. */
export function packetPutBody(stored: Record<string, unknown>, patch: PacketPatch) {
  const current = normalizePacket(stored)
  const name = (patch.name ?? current.name).trim()
  // Written back below if it is text or null; when the key is missing, it stays out of the body.
  const { hosted_header_text } = stored
  return {
    name,
    title: name,
    description: patch.description === undefined ? current.description : patch.description,
    enabled: patch.enabled ?? current.enabled,
    items: normalizeItems(patch.items ?? current.items).map(({ title_override, description_override, ...item }) => ({
      ...item,
      ...(title_override && { title_override }),
      ...(description_override && { description_override }),
    })),
    ...(current.slug && { bundle_slug: current.slug }),
    ...Object.fromEntries(
      LOOK_FLAGS.filter((flag) => typeof stored[flag] === 'boolean').map((flag) => [flag, stored[flag]]),
    ),
    ...((typeof hosted_header_text === 'string' || hosted_header_text === null) && { hosted_header_text }),
  }
}

/**
 * Counts the top-level elements that ask for an answer; headings and other types outside
 * `INPUT_TYPES` don't count.
 */
const questionCount = (spec: unknown) =>
  listOf(recordOf(spec).elements).filter((element) => INPUT_TYPES.has(textOf(recordOf(element).type))).length

/**
 * Gives null for a row without an id. A count from the service goes before one made from the spec.
 * Publishing needs `is_enabled` to be true, while `hosted_page_enabled` blocks it only when false.
 */
export function formOption(value: unknown): PacketFormOption | null {
  const row = recordOf(value)
  const form_id = textOrNull(row.form_id)
  if (!form_id) return null
  return {
    form_id,
    name: textOrNull(row.name) ?? textOrNull(row.public_title) ?? 'Untitled form',
    question_count: numberOrNull(row.question_count) ?? questionCount(row.form_spec),
    publishable: row.is_enabled === true && row.hosted_page_enabled !== false,
  }
}

export function statsOf(bundleId: string, assignments: unknown[]): PacketStats {
  const sends = assignments.map(recordOf).filter(({ bundle_id }) => bundle_id === bundleId)
  // An unfinished send gives NaN, which fails `>= 0` just as a negative duration does. Such sends
  // still count in `sent`: two finished after 1 and 3 days and one open give 3 sent and an average
  // of 2 days.
  const durations = sends
    .map(({ sent_at, completed_at }) => Date.parse(timeOf(completed_at)) - Date.parse(timeOf(sent_at)))
    .filter((duration) => duration >= 0)
  const total = durations.reduce((sum, duration) => sum + duration, 0)
  return { sent: sends.length, avg_days_to_finish: durations.length > 0 ? total / durations.length / DAY_MS : null }
}
