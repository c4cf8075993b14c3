/*
 * Finds what a request holds beyond a short description of its allowed fields. `read` parses each
 * description once into a tree for the body and one for the query, and `unknownIn` walks the
 * values along them and collects the paths that don't fit.
 */
import { isRecordObject, listOf } from '#shared/values/read.ts'

/** The fields of a record, and those of the records in them. */
interface Fields {
  [name: string]: Fields | null
}

const ANYTHING: Fields = { '*': null }
const parsed = new Map<string, { body: Fields; query: Fields }>()

/** Reads "to note address{street city} options{*}". */
function fieldsFrom(words: string): Fields {
  // A stack whose last entry is the record being filled. For "to address{city}", the brace pushes
  // the record of `address`, `city` lands in it, and the closing brace returns to the outer one.
  const open: Fields[] = [{}]
  for (const [, name, mark] of words.matchAll(/([\w*]+)(\{)?|\}/g)) {
    if (!name) open.pop()
    else {
      const inside = mark ? {} : null
      Object.assign(open.at(-1) ?? {}, { [name]: inside })
      if (inside) open.push(inside)
    }
  }
  return open[0] ?? {}
}

function read(words: string) {
  const [body = '', query = ''] = words.split('?')
  const fields =
    words === '*' ? { body: ANYTHING, query: ANYTHING } : { body: fieldsFrom(body), query: fieldsFrom(query) }
  parsed.set(words, fields)
  return fields
}

function unknownIn(value: unknown, fields: Fields | null, path: string): string[] {
  if (fields && '*' in fields) return []
  // Paths carry no index, so a field unknown in several items is named once.
  if (Array.isArray(value)) return [...new Set(listOf(value).flatMap((one) => unknownIn(one, fields, path)))]
  if (!isRecordObject(value)) return []
  // A record where a plain value belongs is reported as, say, "to{}".
  if (!fields) return [`${path}{}`]
  return Object.entries(value).flatMap(([name, one]) => {
    const inner = path ? `${path}.${name}` : name
    return name in fields ? unknownIn(one, fields[name] ?? null, inner) : [inner]
  })
}

/** What a request holds beyond `words`, which are those of `WRITES`. */
export function unknownFields(words: string, body: unknown, search: URLSearchParams): string[] {
  const { body: fields, query } = parsed.get(words) ?? read(words)
  return [...unknownIn(body, fields, ''), ...unknownIn(Object.fromEntries(search), query, '').map((name) => `?${name}`)]
}
