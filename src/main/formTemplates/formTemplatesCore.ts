/*
 * Serves form templates from a remote catalogue, with built-in ones to fall back on. list() turns
 * the manifest into summaries; get() looks up an id there, obtains its form and theme through
 * remoteSource() and fills in the practice's name. Both rely on two caches, manifest and specs,
 * which live as long as the service and are replaced only by answers that passed the checks. An
 * expired entry is therefore still used when a new read fails.
 */
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import {
  BLANK_TEMPLATE_ID,
  categoryFromSource,
  isTemplateId,
  type FormTemplate,
  type TemplateSummary,
} from '#shared/forms/formTemplates.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import { formSpecSchema } from '#shared/formspec/formSpecSchema.ts'
import { isRichText } from '#shared/formspec/richText.ts'
import { themeSpecSchema } from '#shared/formspec/themeSpecSchema.ts'
import { HOUR_MS } from '#shared/time/day.ts'
import { escapeHtml } from '#shared/values/escapeHtml.ts'
import { isRecordObject, listOf, oneOf, recordOf, textOf } from '#shared/values/read.ts'

import type { CatalogueEntry } from './kit/buildTemplate.ts'

const MANIFEST_TTL_MS = HOUR_MS
const SPEC_TTL_MS = 7 * 24 * MANIFEST_TTL_MS
const FETCH_TIMEOUT_MS = 8000
const PLACEHOLDER = '{{practice_name}}'

export interface FormsTemplatesDeps {
  builtIn: readonly CatalogueEntry[]
  baseUrl: string
  useRemote: boolean
  fetch: (url: string, signal: AbortSignal) => Promise<{ ok: boolean; body: unknown }>
  warn: LogEvent
  now: () => number
}

type Source = Pick<CatalogueEntry, 'version' | 'form_spec' | 'theme_spec'>

/**
 * Whole numbers from 1 up are kept; 2.5, 0, the string "3" and a missing value all give 1.
 */
const versionOf = (value: unknown) => (Number.isInteger(value) && Number(value) >= 1 ? Number(value) : 1)

/**
 * Gives null for a row without a valid id, a name or a known mode, and list() skips it. Other
 * faults are tolerated: long texts are cut, and a blank description becomes null.
 */
function summaryFromManifest(value: unknown): TemplateSummary | null {
  const { template_id: id, template_name, best_for, category, mode, version } = recordOf(value)
  const name = textOf(template_name).trim().slice(0, 200)
  const kind = oneOf(['contact', 'secure_intake'], mode)
  if (!isTemplateId(id) || !name || !kind) return null
  const description = textOf(best_for).trim().slice(0, 500) || null
  return { id, name, description, category: categoryFromSource(category), kind, version: versionOf(version) }
}

/** Also fills labels and options. In texts that are drawn as markup, the name is escaped. */
function interpolateSpec<Value>(value: Value, name: string): Value
/**
 * Builds new arrays and objects all the way down, so the shared template stays unchanged; keys are
 * not touched. The replacement is a function because $& or $$ in a name would have a special
 * meaning in a replacement string.
 */
function interpolateSpec(value: unknown, name: string): unknown {
  if (typeof value === 'string')
    return value.replaceAll(PLACEHOLDER, () => (isRichText(value) ? escapeHtml(name) : name))
  if (Array.isArray(value)) return value.map((item) => interpolateSpec(item, name))
  if (!isRecordObject(value)) return value
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, interpolateSpec(item, name)]))
}

/**
 * The remote catalogue while it can be read, else what was last read of it, else the built-in one. The templates that it
 * returns are shared: callers must not change them.
 */
export function createFormsTemplatesService({ builtIn, baseUrl, useRemote, fetch, warn, now }: FormsTemplatesDeps) {
  const builtInSummaries = builtIn.map(
    ({ template_id, template_name, best_for, category, mode, version }): TemplateSummary => ({
      id: template_id,
      name: template_name,
      description: best_for || null,
      category: categoryFromSource(category),
      kind: mode,
      version,
    }),
  )
  let manifest: { at: number; list: TemplateSummary[] } | null = null
  const specs = new Map<string, Source & { at: number }>()

  // An answer that isn't ok reads as null, which both callers treat like an unusable file.
  async function read(file: string): Promise<unknown> {
    const { ok, body } = await fetch(`${baseUrl}/${file}`, AbortSignal.timeout(FETCH_TIMEOUT_MS))
    return ok ? body : null
  }

  async function list(): Promise<TemplateSummary[]> {
    if (!useRemote) return builtInSummaries
    if (manifest && now() - manifest.at <= MANIFEST_TTL_MS) return manifest.list
    const answer = await read('manifest.json').catch(warnOf(warn, 'forms_templates_manifest_failed'))
    const byId = new Map<string, TemplateSummary>()
    for (const row of listOf(recordOf(answer).templates)) {
      const summary = summaryFromManifest(row)
      if (summary && !byId.has(summary.id)) byId.set(summary.id, summary)
    }
    // An empty result never replaces a good list. The old time stays too, so the next call asks
    // again.
    if (byId.size > 0) manifest = { at: now(), list: [...byId.values()] }
    return manifest?.list ?? builtInSummaries
  }

  async function remoteSource(id: string): Promise<Source | undefined> {
    const kept = specs.get(id)
    // With useRemote off nothing fills specs, so this gives undefined and get() takes the built-in
    // source.
    if (!useRemote || (kept && now() - kept.at <= SPEC_TTL_MS)) return kept
    const answer = await read(`${id}.json`).catch(warnOf(warn, 'forms_templates_spec_failed', { template_id: id }))
    if (!isRecordObject(answer)) return kept
    const form = formSpecSchema.safeParse(answer.form_spec)
    const theme = themeSpecSchema.safeParse(answer.theme_spec)
    // Form and theme are accepted together or not at all, so a new form is never paired with an
    // old theme.
    if (!form.success || !theme.success) {
      warn('forms_templates_spec_invalid', { template_id: id })
      return kept
    }
    const fresh = { at: now(), version: versionOf(answer.version), form_spec: form.data, theme_spec: theme.data }
    specs.set(id, fresh)
    return fresh
  }

  async function get(id: string, practiceName = ''): Promise<FormTemplate | null> {
    // The id becomes part of a URL in read(), so it is checked before any request.
    if (!isTemplateId(id) || id === BLANK_TEMPLATE_ID) return null
    const ofId = (summary: TemplateSummary) => summary.id === id
    // A built-in template that the remote list leaves out can still be opened by its id.
    const summary = (await list()).find(ofId) ?? builtInSummaries.find(ofId)
    if (!summary) return null
    const source = (await remoteSource(id)) ?? builtIn.find(({ template_id }) => template_id === id)
    if (!source) return null
    // The version is taken from the source, because the summary may describe another version than
    // the one that is returned. The kind follows the form for the same reason.
    const { version, form_spec, theme_spec } = source
    // A blank name leaves the placeholders in place, and the shared form is returned without a
    // copy.
    const name = practiceName.trim()
    return {
      ...summary,
      kind: form_spec.kind,
      version,
      form_spec: name ? interpolateSpec<FormSpec>(form_spec, name) : form_spec,
      theme_spec,
    }
  }

  return { list, get }
}
