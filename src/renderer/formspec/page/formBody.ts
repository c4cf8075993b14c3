// Lays a form's elements out in grids, sections and rows, and remembers the nodes that change with the answers.
import { describeVisibility } from '#renderer/formspec/answers/describeConditions.ts'
import { renderSubscribeNote } from '#renderer/formspec/controls/subscribeControls.ts'
import { FORM_COPY } from '#renderer/formspec/formCopy.ts'
import { setProperties } from '#renderer/formspec/look/cssValues.ts'
import { isRow, isSection } from '#shared/formspec/elementTypes.ts'
import type { FormElement, FormSpec, SectionElement, ThemeSpec } from '#shared/formspec/formSpec.ts'
import { buildSections, type RenderTreeNode } from '#shared/formspec/layoutTree.ts'
import { getElementSpan, gridStyleVars, type Device } from '#shared/formspec/spans.ts'
import {
  isSubscribeElement,
  isSubscribeOnSubmit,
  isSubscribeTextInput,
  subscribeKind,
  type SubscribeElement,
} from '#shared/formspec/subscribe.ts'

import { addDescription, button, h } from './dom.ts'
import { renderField, type FieldBlock } from './fieldBlock.ts'
import { icon } from './icons.ts'
import type { RenderContext } from './renderContext.ts'

interface BodyOptions {
  spec: FormSpec
  theme: ThemeSpec | null | undefined
  device: Device
  /** The builder's preview. */
  editing: boolean
  context: RenderContext
}

export type FormBody = ReturnType<typeof drawFormBody>

/**
 * The grids have to be drawn before the button notes: drawing a field stores its block in
 * `fields`, and `noteOf` looks the control up there to link the note to it. `showHidden` works
 * later on the nodes that were collected in `ruled` on the way.
 */
export function drawFormBody({ spec, theme, device, editing, context }: BodyOptions) {
  const fields = new Map<string, FieldBlock>()
  /** Every node that an element's rule shows and hides, with that element's id. */
  const ruled: [string, HTMLElement][] = []
  const openSection = new Map<string, () => void>()
  const gaps = gridStyleVars(spec.layout, theme)

  // Nested sections get the same gaps as the outer grid, because each grid sets them on itself.
  const grid = (...children: HTMLElement[]) => setProperties(h('div', 'kivo-form__grid', ...children), gaps)

  // Registers the block as the element's node for its rule and returns the same block. The
  // builder's classes and the tag with the rule's wording are added only while editing.
  function standsFor(element: FormElement, block: HTMLElement): HTMLElement {
    block.dataset.elementId = element.id
    ruled.push([element.id, block])
    if (!editing) return block
    block.classList.add('kivo-edit-block')
    block.classList.toggle('kivo-edit-block--section', isSection(element))
    const rule = describeVisibility(spec, element.visibility)
    if (rule) {
      block.prepend(h('span', { class: 'kivo-edit-tag', title: rule }, rule))
      block.dataset.conditional = 'true'
    }
    return block
  }

  // A phone note goes under the button in any case, an email note only when the form submits
  // inline.
  function noteIsUnderButton(element: SubscribeElement): boolean {
    const kind = subscribeKind(element)
    return kind === 'submit' || kind === 'phone' || (kind === 'email' && spec.submission.inline_submit === true)
  }

  function noteOf(element: SubscribeElement): HTMLElement[] {
    const note = renderSubscribeNote(element, context.practiceName)
    // An empty note is dropped for clients but kept in the builder.
    if (!editing && !note.textContent) return []
    // An element that wasn't drawn as a field has no control here, and its note is returned
    // without a link.
    const box = fields.get(element.id)?.control
    if (box) addDescription(box, note.id)
    return [note]
  }

  function drawField(element: FormElement): HTMLElement {
    const field = renderField(element, context)
    fields.set(element.id, field)
    // In the builder these two controls are only looked at, so they take neither clicks nor focus.
    if (editing && (element.type === 'signature' || element.type === 'file')) field.control.inert = true
    // `after` needs a parent, which the control has because `renderField` has already put it in
    // the block.
    if (isSubscribeElement(element) && isSubscribeTextInput(element) && !noteIsUnderButton(element))
      field.control.after(...noteOf(element))
    return field.block
  }

  function renderNode({ element, children = [] }: RenderTreeNode, rowSize = 0): HTMLElement {
    const block = isSection(element)
      ? h('div', 'kivo-section', grid(...sectionBody(element, children)))
      : drawField(element)
    // The span depends on the device and, inside a row, on the number of its children. A `rowSize`
    // of 0 means that the node isn't in a row.
    block.style.gridColumn = `span ${getElementSpan(element, device, rowSize)}`
    return standsFor(element, block)
  }

  function sectionBody(section: SectionElement, children: RenderTreeNode[]): HTMLElement[] {
    const title = section.title?.trim()
    const row = isRow(section)
    // Three children in a row each get a `rowSize` of 3; in a plain section they get 0.
    const blocks = children.map((child) => renderNode(child, row ? children.length : 0))
    if (editing && blocks.length === 0)
      blocks.push(h('div', 'kivo-section__empty', row ? FORM_COPY.emptyRow : FORM_COPY.emptySection))
    // Rows leave here, so a title or a collapsible setting on a row has no effect.
    if (row) return blocks
    if (section.collapsible) return [renderCollapsibleSection(section, title || FORM_COPY.moreQuestions, blocks)]
    return title ? [h('div', 'kivo-section__head', h('h3', 'kivo-section__title', title)), ...blocks] : blocks
  }

  function renderCollapsibleSection(
    { id, collapsed }: SectionElement,
    title: string,
    blocks: HTMLElement[],
  ): HTMLElement {
    const body = grid(...blocks)
    body.classList.add('kivo-section__body')
    // Spaces would split the `aria-controls` reference, so an id of 'a b' becomes
    // 'kivo-section-a_b-body'.
    body.id = `kivo-section-${id.replace(/[^\w-]/g, '_')}-body`
    // In the builder a click can open the section but not close it. `wrapper` is declared further
    // down, which works because this runs on a click, after it has been assigned.
    const flip = () => setOpen(editing || !wrapper.classList.contains('is-open'))
    const toggle = button(
      { class: 'kivo-section__toggle', 'aria-controls': body.id },
      flip,
      title,
      h('span', 'kivo-section__chevron', icon('chevron')),
    )
    const wrapper: HTMLElement = h(
      'div',
      { class: 'kivo-section__disclosure', 'data-starts-collapsed': editing && collapsed && 'true' },
      h('h3', 'kivo-section__title', toggle),
      body,
    )

    // The button's state, the body's visibility and the class change together here, and `flip`
    // reads the class back.
    function setOpen(open: boolean) {
      toggle.setAttribute('aria-expanded', String(open))
      body.hidden = !open
      wrapper.classList.toggle('is-open', open)
    }

    // Has to follow the creation of `wrapper`, which `setOpen` uses. The builder starts with every
    // section open, and `data-starts-collapsed` records the setting instead.
    setOpen(editing || !collapsed)
    openSection.set(id, () => setOpen(true))
    return wrapper
  }

  // Elements that subscribe on submit have no place in the grids. Their notes come with
  // `buttonNotes`.
  const groups = buildSections({ elements: spec.elements.filter((element) => !isSubscribeOnSubmit(element)) })
  // A group with a section is hidden as a whole through its grid. A group without one gets a plain
  // grid, and its elements are registered one by one.
  const grids = groups.map(({ section, nodes }) =>
    isSection(section?.element)
      ? standsFor(section.element, grid(...sectionBody(section.element, nodes)))
      : grid(...nodes.map((node) => renderNode(node))),
  )

  const buttonNotes = spec.elements
    .filter(isSubscribeElement)
    .filter(noteIsUnderButton)
    .flatMap((element) =>
      noteOf(element).map((note) => {
        // This note is all that the element draws, so it stands for the element. Any other note
        // belongs to a field with a block of its own, and joins `ruled` under the same id so that
        // both hide together.
        if (isSubscribeOnSubmit(element)) return standsFor(element, note)
        ruled.push([element.id, note])
        return note
      }),
    )

  // Goes through all the registered nodes, so one that is no longer in the set appears again. The
  // builder marks a hidden node with a class instead of the `hidden` attribute.
  function showHidden(hidden: ReadonlySet<string>) {
    for (const [id, node] of ruled) {
      if (editing) node.classList.toggle('is-logic-hidden', hidden.has(id))
      else node.toggleAttribute('hidden', hidden.has(id))
    }
  }

  return {
    grids,
    buttonNotes,
    fields,
    showHidden,
    // An id that isn't a collapsible section does nothing.
    openSection: (id: string) => openSection.get(id)?.(),
    /** Where an inline submit button goes. A section that a rule can hide would take the button with it. */
    lastGrid: groups.at(-1)?.section?.element.visibility ? undefined : grids.at(-1),
  }
}
