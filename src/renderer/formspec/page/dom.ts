// The form is plain DOM, so that a client's phone loads no framework for it. Strings only ever become text nodes.

export type Child = Node | string | false | null | undefined
export type Attributes = Record<string, string | number | boolean | undefined>

const present = (children: Child[]) => children.filter((child): child is Node | string => Boolean(child))

function setAttributes(node: Element, attributes: Attributes) {
  for (const [name, value] of Object.entries(attributes)) {
    if (value !== undefined && value !== false) node.setAttribute(name, value === true ? '' : String(value))
  }
}

/** Builds an element. A string in place of the attributes is its class. */
export function h<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attributes: Attributes | string = {},
  ...children: Child[]
) {
  const node = document.createElement(tag)
  setAttributes(node, typeof attributes === 'string' ? { class: attributes } : attributes)
  node.append(...present(children))
  return node
}

export function svg(tag: string, attributes: Attributes, ...children: SVGElement[]): SVGElement {
  const node = document.createElementNS('http://www.w3.org/2000/svg', tag)
  setAttributes(node, attributes)
  node.append(...children)
  return node
}

export const classes = (...names: (string | false | undefined)[]): string => names.filter(Boolean).join(' ')

export function button(attributes: Attributes | string, onClick: () => void, ...children: Child[]) {
  const node = h('button', attributes, ...children)
  node.type = 'button'
  node.addEventListener('click', () => onClick())
  return node
}

export const NEW_WINDOW = { target: '_blank', rel: 'noopener noreferrer' }

/** An id for one of an element's nodes. Element ids may hold spaces, which would split an ARIA reference. */
export const nodeId = (role: string, elementId: string): string =>
  `kivo-${role}-${elementId.replace(/[^\w-]/g, (sign) => `.${sign.charCodeAt(0)}.`)}`

export function addDescription(node: Element, id: string): void {
  node.setAttribute('aria-describedby', classes(node.getAttribute('aria-describedby') ?? '', id))
}

/** Replaces the children. If one had the focus, its successor with the same `data-key` gets it. */
export function redraw(parent: HTMLElement, ...children: Child[]): void {
  const focused = parent.ownerDocument.activeElement
  const key = parent.contains(focused) ? focused?.getAttribute('data-key') : null
  parent.replaceChildren(...present(children))
  if (key)
    [...parent.querySelectorAll<HTMLElement>('[data-key]')]
      .find((node) => node.dataset.key === key)
      ?.focus({ preventScroll: true })
}

/** Leaves equal words alone, so that a live region doesn't repeat them. */
export function setText(node: HTMLElement, text: string): void {
  if (node.textContent !== text) node.textContent = text
}
