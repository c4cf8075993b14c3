/*
 * Opens, closes and fills the card's options menu and moves the focus through it. Whether it is
 * open is read from the element's own hidden flag, so there is no second state to keep in step.
 */
import { buttonAt, element } from './elements.ts'

const menu = element('menu')
const options = element('options')
const items = [...menu.querySelectorAll('button')]
const usableItems = () => items.filter((item) => !item.hidden && !item.disabled)

export const menuIsOpen = () => !menu.hidden

export function setMenuOpen(open: boolean): void {
  if (open === menuIsOpen()) return
  // Asked before hiding, because a hidden element can lose the focus.
  const hadFocus = menu.contains(document.activeElement)
  menu.hidden = !open
  options.setAttribute('aria-expanded', String(open))
  if (open) usableItems()[0]?.focus({ preventScroll: true })
  else if (hadFocus) options.focus()
}

export function showMenuItems(actions: string[], known: boolean): void {
  for (const item of items) item.hidden = !actions.includes(item.dataset.action ?? '')
  menu.classList.toggle('known', known)
  element('contact-label').textContent = known ? 'Open contact' : 'Add to contacts'
  options.hidden = actions.length === 0
  if (options.hidden) setMenuOpen(false)
}

options.addEventListener('click', () => setMenuOpen(!menuIsOpen()))

addEventListener('mousedown', (event) => {
  const inMenu = event.target instanceof Node && menu.contains(event.target)
  // A press on the options button is left to its click listener: closing here would make that
  // click open the menu again.
  if (!inMenu && buttonAt(event) !== options) setMenuOpen(false)
})

addEventListener(
  'keydown',
  (event) => {
    if (!menuIsOpen()) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      const usable = usableItems()
      const at = usable.findIndex((item) => item === document.activeElement)
      // With three usable items, Down from index 2 gives 0, and Up from 0 gives -1, which at()
      // takes as the last.
      usable.at((at + step) % usable.length)?.focus()
    } else if (event.key === 'Escape') {
      setMenuOpen(false)
      // It must not close the keypad as well.
      event.stopImmediatePropagation()
    }
  },
  true,
)
