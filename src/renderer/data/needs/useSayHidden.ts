import { useEffect, useEffectEvent, useRef } from 'react'

import { useToast } from '#ui/useToast.ts'

import type { Need } from './removable.ts'

/**
 * What a change leaves behind may be listed below the edge of the window, while "Saved" is in sight. Whoever made the change
 * then reads it in a toast. Returns the `ref` of the list's parent.
 */
export function useSayHidden(needs: readonly Need[] | undefined) {
  const toast = useToast()
  const parent = useRef<HTMLDivElement>(null)
  const known = useRef<readonly string[] | null>(null)

  const tell = useEffectEvent((texts: readonly string[], items: readonly Element[], hidden: readonly Element[]) => {
    const [first, ...others] = hidden
    if (!first) return
    toast.warning(`${texts[items.indexOf(first)]}${others.length > 0 ? ' There’s more to see.' : ''}`, {
      key: 'still-used',
      action: { label: 'Show', onClick: () => first.scrollIntoView({ block: 'center' }) },
    })
  })
  useEffect(() => {
    if (!needs) return
    const texts = needs.map(({ text }) => text)
    const before = known.current ?? texts
    known.current = texts
    const items = [...(parent.current?.querySelectorAll('li') ?? [])]
    const news = items.filter((_item, place) => !before.includes(texts[place] ?? ''))
    if (news.length === 0) return
    const observer = new IntersectionObserver((entries) => {
      observer.disconnect()
      tell(
        texts,
        items,
        entries.flatMap(({ target, intersectionRatio }) => (intersectionRatio < 0.9 ? target : [])),
      )
    })
    for (const item of news) observer.observe(item)
    return () => observer.disconnect()
  }, [needs])
  return parent
}
