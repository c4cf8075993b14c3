import { isZipPattern } from '#renderer/formspec/answers/addressRules.ts'
import type { FormValues } from '#renderer/formspec/answers/formValues.ts'
import { elementOf, mapElements, patched } from '#renderer/formspec/edit/elements.ts'
import { elementTitle } from '#renderer/formspec/edit/elementTitle.ts'
import { bookingOff, previewSpec, RENDER_STATE, sampleSlots } from '#renderer/formspec/edit/preview.ts'
import { applyHostedPageStyle, hostedPageStyle } from '#renderer/formspec/look/pageChrome.ts'
import { buildHostedPage } from '#renderer/formspec/page/hostedPage.ts'
import { HEADER_EDIT_ID, renderForm } from '#renderer/formspec/page/renderForm.ts'
import type { FormElement, FormSpec, ThemeSpec } from '#shared/formspec/formSpec.ts'
import { resolveDevice } from '#shared/formspec/spans.ts'
import type { BookingCalendar } from '#shared/schedule/bookingStep.ts'
import { addDay } from '#shared/time/day.ts'

/** What the canvas shows of the form: as clients fill it in, once it is sent, with answers missing, or not sent. */
export type CanvasView = keyof typeof RENDER_STATE

export interface CanvasLook {
  practiceName: string
  logoUrl: string | null
  brand: string
  /** The practice's own name and logo. */
  showBranding: boolean
  showKivo: boolean
}

export interface CanvasForm extends CanvasLook {
  spec: FormSpec
  theme: ThemeSpec
  title: string
  intro: string
  /** Null until they are read. */
  calendars: BookingCalendar[] | null
  view: CanvasView
  /** The answers typed into the preview so far. */
  values: FormValues
  onValues: (values: FormValues) => void
  width: number
}

/** A pattern that takes for ever to check would freeze the page that carries the calls. */
function withoutPattern(element: FormElement): FormElement {
  if (!('validation' in element) || !element.validation?.pattern || isZipPattern(element.validation.pattern))
    return element
  const { pattern: _pattern, ...validation } = element.validation
  return patched(element, { validation })
}

function daysOf({ from, to }: { from: string; to: string }): string[] {
  const days = [from]
  while (days.length < 100 && (days.at(-1) ?? to) < to) days.push(addDay(days.at(-1) ?? from))
  return days
}

/** Made-up times for every day asked for. Nothing is held or booked. */
const sampleTimes =
  (spec: FormSpec, calendars: BookingCalendar[] | null) => async (id: string, range: { from: string; to: string }) => {
    const element = elementOf(spec, id)
    if (element?.type !== 'scheduling' || bookingOff(element.scheduling_config, calendars)) return []
    return daysOf(range).flatMap((day) => sampleSlots(element.scheduling_config, day))
  }

function nameBlocks(document: Document, spec: FormSpec) {
  const titles = new Map(spec.elements.map((element) => [element.id, elementTitle(element)]))
  for (const block of document.querySelectorAll<HTMLElement>('.kivo-edit-block[data-element-id]')) {
    const id = block.dataset.elementId ?? ''
    block.tabIndex = 0
    block.role ??= 'group'
    block.ariaLabel =
      id === HEADER_EDIT_ID
        ? 'Edit the title and intro (Enter)'
        : `Edit ${titles.get(id) ?? ''} (Enter). Move with Alt and arrow keys.`
  }
}

/** Draws the form as its hosted page shows it, and returns the function that removes it. */
export function drawCanvas(document: Document, form: CanvasForm): () => void {
  const { theme, title, intro, practiceName, calendars } = form
  const spec = previewSpec(form.spec, title, intro, calendars)
  const style = hostedPageStyle(theme)
  const root = document.documentElement
  root.style.setProperty('--kivo-brand', form.brand)
  applyHostedPageStyle(root, style)

  const { page, formMount, setSent } = buildHostedPage({
    practiceName,
    practiceLogoUrl: form.logoUrl ?? undefined,
    showBranding: form.showBranding,
    showKivoBranding: form.showKivo,
    // The form draws its own header, which can then be selected.
    formHasTitle: true,
    style,
  })
  if (form.view === 'after') setSent()
  document.body.replaceChildren(page)
  const remove = renderForm(formMount, {
    formSpec: mapElements(spec, withoutPattern),
    themeSpec: theme,
    brandColor: form.brand,
    mode: 'editPreview',
    look: 'client-v2',
    consentPracticeName: practiceName,
    device: resolveDevice(formMount.clientWidth || form.width, spec),
    state: RENDER_STATE[form.view],
    values: form.values,
    onChange: form.onValues,
    fetchSlots: sampleTimes(spec, calendars),
  })
  nameBlocks(document, spec)
  return remove
}
