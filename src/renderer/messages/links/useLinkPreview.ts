import { queryClient, reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { HOUR_MS } from '#shared/time/day.ts'
import type { LinkPreviewCard } from '#shared/values/links.ts'

import { previewImageLayout, type PictureLayout } from './linkRules.ts'

const SWITCH_KEY = ['messages', 'linkPreviewSwitch'] as const

export type LaidOutCard = LinkPreviewCard & { layout: PictureLayout }

/** A failed read counts as allowed: the main process applies the switch again before it fetches anything. */
const practiceAllows = (): Promise<boolean> =>
  window.kivo.messaging.get().then(
    (settings) => settings?.link_previews.enabled !== false,
    () => true,
  )

/** For the settings screen, after it has saved the switch. */
export function resetLinkPreviewSwitch(): void {
  queryClient.removeQueries({ queryKey: ['messages', 'linkPreview'], type: 'inactive' })
  void reloadQueries(SWITCH_KEY)
}

/** Undefined until the switch has been read. */
export const usePracticeAllows = (): boolean | undefined =>
  useLoad({ key: SWITCH_KEY, load: practiceAllows, freshMs: Infinity }).data

async function layoutOf(source: string | null): Promise<PictureLayout> {
  if (!source) return { kind: 'none' }
  const picture = new Image()
  await new Promise((settle) => Object.assign(picture, { onload: settle, onerror: settle, src: source }))
  return previewImageLayout(picture.naturalWidth, picture.naturalHeight)
}

/** The picture is measured before the card shows, so the bubble changes its size only once. */
async function loadCard(url: string): Promise<LaidOutCard | null> {
  const card = await window.kivo.links.preview(url)
  return card && { ...card, layout: await layoutOf(card.image) }
}

export const useLinkPreview = (url: string, enabled: boolean) =>
  useLoad({ key: ['messages', 'linkPreview', url], load: () => loadCard(url), enabled, freshMs: HOUR_MS })
