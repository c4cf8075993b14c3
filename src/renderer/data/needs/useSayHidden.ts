import { useEffect, useEffectEvent, useRef } from 'react'

import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { useToast } from '#ui/useToast.ts'

import type { Need } from './removable.ts'

/**
 * What a change leaves behind may be listed below the edge of the window, while "Saved" is in sight. Whoever made the change
 * then reads it in a toast. Returns the `ref` of the list's parent.
 *
 * A toast replaces the one before, and outlives a dialog that closes once it has saved. So it also counts what earlier
 * changes have left hidden, and then leads to the page where the first can be changed.
 */
export function useSayHidden(needs: readonly Need[] | undefined) {
  const toast = useToast()
  const parent = useRef<HTMLDivElement>(null)
  const atFirst = useRef<readonly string[] | null>(null)
  const known = useRef<readonly string[] | null>(null)
  const isOpen = useRef(false)

  const tell = useEffectEvent(({ text, path }: Need, item: Element, hasMore: boolean) => {
    function show() {
      // While the dialog is open, another page would lose what isn't saved yet.
      if (isOpen.current) item.scrollIntoView({ block: 'center' })
      else if (path) tellPages('kivo-navigate', path)
    }
    toast.warning(`${text}${hasMore ? ' There’s more to see.' : ''}`, {
      key: 'still-used',
      action: { label: 'Show', onClick: show },
    })
  })
  useEffect(() => {
    isOpen.current = true
    return () => void (isOpen.current = false)
  }, [])
  useEffect(() => {
    if (!needs) return
    const texts = needs.map(({ text }) => text)
    const before = known.current ?? texts
    const original = (atFirst.current ??= texts)
    known.current = texts
    if (texts.every((text) => before.includes(text))) return
    const items: Element[] = [...(parent.current?.querySelectorAll('li') ?? [])]
    const observer = new IntersectionObserver((entries) => {
      observer.disconnect()
      const hidden = entries.flatMap(({ target, intersectionRatio }) => (intersectionRatio < 0.9 ? target : []))
      const item = hidden.find((one) => !before.includes(texts[items.indexOf(one)] ?? ''))
      const need = item && needs[items.indexOf(item)]
      if (need) tell(need, item, hidden.length > 1)
    })
    const left = items.filter((_item, place) => !original.includes(texts[place] ?? ''))
    for (const item of left) observer.observe(item)
    return () => observer.disconnect()
  }, [needs])
  return parent
}
