import { button, classes, h, redraw, type Child } from '#renderer/formspec/page/dom.ts'

export interface RadioOption {
  value: string
  content: Child[]
  pick: () => void
  label?: string
  modifier?: string | false
}

const ARROWS = new Map([
  ['ArrowRight', 1],
  ['ArrowDown', 1],
  ['ArrowLeft', -1],
  ['ArrowUp', -1],
])

/** A radio group of buttons, with one stop for the Tab key. Where a pick has a cost, the arrow keys only move the focus. */
export function radioButtons(groupClass: string, buttonClass: string, { arrowsPick = true } = {}) {
  const node = h('div', { class: groupClass, role: 'radiogroup', hidden: true })
  let drawn = ''

  node.addEventListener('keydown', (event) => {
    const step = ARROWS.get(event.key)
    if (!step) return
    event.preventDefault()
    const buttons = [...node.querySelectorAll('button')]
    const next = buttons.at((buttons.findIndex((one) => one === event.target) + step) % buttons.length)
    next?.focus()
    if (arrowsPick) next?.click()
  })

  /** Without options the group is hidden. */
  function show(label: string, options: RadioOption[], chosen: string | null | undefined) {
    const tabStop = options.find(({ value }) => value === chosen) ?? options[0]
    const buttons = options.map((option) => {
      const selected = option.value === chosen
      const attributes = {
        class: classes(buttonClass, selected && 'is-selected', option.modifier),
        role: 'radio',
        'aria-checked': String(selected),
        'aria-label': option.label,
        'data-key': option.value,
        tabindex: option === tabStop ? 0 : -1,
      }
      return button(attributes, option.pick, ...option.content)
    })
    // A button that is replaced between press and release loses its click, so equal ones stay.
    const markup = label + buttons.map(({ outerHTML }) => outerHTML).join('')
    if (markup === drawn) return
    drawn = markup
    node.setAttribute('aria-label', label)
    node.hidden = options.length === 0
    redraw(node, ...buttons)
  }

  return { node, show }
}

export const wordOption = (value: string, words: string, pick: (value: string) => void): RadioOption => ({
  value,
  content: [words],
  pick: () => pick(value),
})
