/*
 * Assembles a complete catalogue entry from what a template's author writes. buildTemplate()
 * copies the descriptive fields and adds a form and a theme. The form's elements pass through a
 * fixed chain: title and subtitle go first, the author's elements follow with their open ids
 * numbered, then come legal blocks and notices. After that, callouts take over the theme's look,
 * and elements without a layout get one.
 */
import type { CategorySource } from '#shared/forms/formTemplates.ts'
import { buildDefaultLayout, buildDefaultStates, buildDefaultTheme } from '#shared/formspec/formDefaults.ts'
import type { CalloutLook, FormElement, FormKind, FormSpec, FormStates, ThemeSpec } from '#shared/formspec/formSpec.ts'

import { withContentIds } from './content.ts'
import { buildDisclaimerElements, buildLegalBlocks } from './standardTexts.ts'

/** What the author of a template writes. */
export interface TemplateSource {
  /**
   * Also serves as the form's id and is what buildLegalBlocks() receives.
   */
  template_id: string
  template_name: string
  category: CategorySource
  mode: FormKind
  /** The gallery's description. */
  best_for: string
  /** What clients see above the questions. */
  title: string
  /**
   * When this is empty, the form has no form_subtitle element.
   */
  description: string
  elements: readonly FormElement[]
  submitLabel?: string
  submittingLabel?: string
  layout_hints?: string[]
  /** Puts the button into one row with the last question. */
  inlineSubmit?: boolean
}

export interface CatalogueEntry extends Pick<
  TemplateSource,
  'template_id' | 'template_name' | 'category' | 'mode' | 'best_for' | 'layout_hints'
> {
  /**
   * buildTemplate() sets this to 1; buildDocument() puts its own value in place.
   */
  version: number
  form_spec: FormSpec
  theme_spec: ThemeSpec
}

const NOTE_LOOK: CalloutLook = { radius: 0, border_width: 2, border_sides: ['left'], font_size: 12 }

/**
 * These types keep the whole row even if their label or id looks like part of a name, such as a
 * checkbox whose label mentions a first name.
 */
const FULL_WIDTH = new Set<string>(
  `textarea heading paragraph callout section divider spacer html_sanitized consent checkbox checkbox_group toggle`.split(
    ' ',
  ),
)

function standardTheme(): ThemeSpec {
  const theme = buildDefaultTheme()
  return {
    ...theme,
    button: { style: 'solid', color: '#0B4AA2', text_color: '#FFFFFF' },
    accent_color: '#0B4AA2',
    shape: { radius: 12, input_radius: 12, button_radius: 12 },
    components: { ...theme.components, callout: { ...NOTE_LOOK } },
    layout: { ...theme.layout, desktop_max_width: 720 },
  }
}

/** The form's title and its notices are elements, so the header stays empty. */
function buildStandardStates(kind: FormKind, submittingLabel: string): FormStates {
  const states = buildDefaultStates(kind)
  return {
    ...states,
    default: { header: { title: '' }, disclaimers: [] },
    submitting: { ...states.submitting, message: submittingLabel },
  }
}

/**
 * The element is spread last, so what a callout sets itself wins over the theme. The clone gives
 * each callout its own border_sides array, not one shared by them all.
 */
const applyCalloutDefaults = (elements: readonly FormElement[], theme: ThemeSpec): FormElement[] =>
  elements.map((element) =>
    element.type === 'callout' ? { ...structuredClone(theme.components?.callout), ...element } : element,
  )

/**
 * A label may contain the words anywhere, but an id has to end in them: guardian_first_name
 * matches, first_name_2 does not.
 */
function isNamePart(element: FormElement): boolean {
  return /first name|last name/i.test(element.label ?? '') || /^(?:.*_)?(?:first|last)_name$/i.test(element.id)
}

const withSmartLayout = (elements: readonly FormElement[]): FormElement[] =>
  elements.map((element) => {
    // A layout that the author has set is kept whole, without filling in missing sizes.
    if (element.layout) return element
    // A name part takes 6 of 12 columns from md up, so that first and last name fit side by side;
    // on sm it takes all 12.
    const span = !FULL_WIDTH.has(element.type) && isNamePart(element) ? 6 : 12
    return { ...element, layout: { span: { sm: 12, md: span, lg: span } } }
  })

function buildStandardForm(source: TemplateSource): FormSpec {
  const { template_id, template_name, mode, title, description, inlineSubmit = false } = source
  // The submitting label goes into both the submission settings and the submitting state, which
  // keeps the two the same.
  const { submitLabel = 'Send', submittingLabel = 'Sending…' } = source
  // Numbering covers the author's elements alone, before the fixed parts join them. With
  // form_title in front, the author's first open heading is still heading_1.
  const elements: FormElement[] = [
    { id: 'form_title', type: 'heading', text: title, level: 2, align: 'left' },
    ...(description ? [{ id: 'form_subtitle', type: 'paragraph', text: description, align: 'left' } as const] : []),
    ...withContentIds(source.elements),
    ...buildLegalBlocks(template_id),
    ...buildDisclaimerElements(mode),
  ]
  return {
    schema_version: 1,
    id: template_id,
    name: template_name,
    kind: mode,
    layout: buildDefaultLayout(),
    elements: withSmartLayout(applyCalloutDefaults(elements, standardTheme())),
    submission: {
      submit_label: submitLabel,
      submitting_label: submittingLabel,
      disable_on_submit: true,
      prevent_double_submit_ms: 1500,
      ...(inlineSubmit && { inline_submit: true }),
    },
    states: buildStandardStates(mode, submittingLabel),
  }
}

/** Wraps the author's questions in everything that all templates share. */
export function buildTemplate(source: TemplateSource): CatalogueEntry {
  // The hints are added only when given, so otherwise the entry has no such key at all.
  const { template_id, template_name, category, mode, best_for, layout_hints } = source
  return {
    template_id,
    template_name,
    category,
    mode,
    best_for,
    version: 1,
    ...(layout_hints && { layout_hints }),
    form_spec: buildStandardForm(source),
    theme_spec: standardTheme(),
  }
}
