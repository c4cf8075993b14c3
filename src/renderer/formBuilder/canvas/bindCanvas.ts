import { HEADER_EDIT_ID } from '#renderer/formspec/page/renderForm.ts'

export interface CanvasHandlers {
  onSelect: (id: string | null) => void
  /** The focus came to an element, perhaps only on its way through. */
  onFocus?: ((id: string) => void) | undefined
  onSelectHeader: () => void
  onMoveKey?: (id: string, direction: -1 | 1) => void
  onUndoKey?: (event: KeyboardEvent) => void
  onHover?: (id: string | null) => void
}

const STEP: Partial<Record<string, -1 | 1>> = { ArrowUp: -1, ArrowDown: 1 }
const FIELDS = 'input, textarea, select, [contenteditable]'

// The frame's nodes may come from another document, so no `instanceof` here.
const elementIn = ({ target }: Event) => target as Element | null
const blockOf = (event: Event) => elementIn(event)?.closest?.<HTMLElement>('[data-element-id]') ?? null
const idOf = (block: HTMLElement | null) => block?.dataset.elementId ?? null

export const blockIn = (root: ParentNode, id: string): HTMLElement | null =>
  root.querySelector(`[data-element-id="${CSS.escape(id)}"]`)

export function markSelected(document: Document, id: string | null): HTMLElement | null {
  for (const block of document.querySelectorAll('.kivo-edit-block.is-selected')) block.classList.remove('is-selected')
  const block = id === null ? null : blockIn(document, id)
  block?.classList.add('is-selected')
  return block
}

function stop(event: Event) {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/**
 * Listens to the drawn form, so that it can be selected and moved but never acts: no link, no button of the sent views,
 * no sending. `handlers` is asked at each event. Returns the function that stops listening.
 */
export function bindCanvas(document: Document, handlers: () => CanvasHandlers): () => void {
  const listening = new AbortController()
  const { signal } = listening
  const capture = { signal, capture: true }

  function select(block: HTMLElement | null) {
    const id = idOf(block)
    if (id === HEADER_EDIT_ID) handlers().onSelectHeader()
    else handlers().onSelect(id)
  }

  function keepStill(event: MouseEvent) {
    const target = elementIn(event)
    if (target?.closest('.kivo-state-view :is(a, button)')) stop(event)
    else if (target?.closest('input[type="submit"], form button:is([type="submit"], :not([type]))'))
      event.preventDefault()
  }

  function onKey(event: KeyboardEvent) {
    const target = elementIn(event)
    if (event.key === 'Escape') return handlers().onSelect(null)
    if ((event.metaKey || event.ctrlKey) && event.key.toLowerCase() === 'z' && !target?.closest(FIELDS)) {
      event.preventDefault()
      return handlers().onUndoKey?.(event)
    }
    const block = blockOf(event)
    const id = idOf(block)
    if (id === null || target !== block || !block?.classList.contains('kivo-edit-block')) return
    const step = event.altKey && STEP[event.key]
    if (step && id !== HEADER_EDIT_ID) {
      event.preventDefault()
      handlers().onMoveKey?.(id, step)
    } else if (event.key === 'Enter' || event.key === ' ') {
      event.preventDefault()
      select(block)
    }
  }

  function hover(event: Event) {
    const id = idOf(blockOf(event))
    handlers().onHover?.(id === HEADER_EDIT_ID ? null : id)
  }

  document.addEventListener('click', keepStill, capture)
  document.addEventListener('submit', stop, capture)
  document.addEventListener(
    'keydown',
    (event) => {
      if (event.key === 'Enter' && elementIn(event)?.matches('form input')) event.preventDefault()
    },
    capture,
  )
  document.addEventListener('click', (event) => select(blockOf(event)), { signal })
  document.addEventListener(
    'focusin',
    (event) => {
      const id = idOf(blockOf(event))
      // The title's settings take the place of the view, so Tab must get past it.
      if (id !== null && id !== HEADER_EDIT_ID) handlers().onFocus?.(id)
    },
    { signal },
  )
  document.addEventListener('keydown', onKey, { signal })
  document.addEventListener('pointerover', hover, { signal })
  document.documentElement.addEventListener('pointerleave', () => handlers().onHover?.(null), { signal })
  return () => listening.abort()
}
