/*
 * Wires the link previews to the messaging settings, the clock, the log, a DNS lookup that drops
 * private addresses and the desktop's way to open links. One instance serves one practice; the end
 * of the session puts a fresh one in its place.
 */
import { lookup } from 'node:dns/promises'

import { openExternalLink } from '#main/core/desktop/openExternalLink.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { messagingSettingsService } from '#main/core/settings/settingsService.ts'

import { createLinkPreviews } from './linkPreviewCore.ts'
import { publicLookup } from './publicLookup.ts'

const create = () =>
  createLinkPreviews({
    domain: kivoConfig.domain,
    connection: { lookup: publicLookup((host) => lookup(host, { all: true })) },
    readSettings: messagingSettingsService.get,
    openExternal: (url) => openExternalLink(url, { source: 'message' }),
    now: () => runtime().now(),
    info: logger.info,
  })

let previews = create()

/**
 * Looks up the current instance at each call. Handing out the instance's own methods would tie
 * callers to a practice that has left.
 */
export const linkPreviewService = {
  preview: (url: unknown) => previews.preview(url),
  open: (url: unknown) => previews.open(url),
}

messagingSettingsService.onLinkPreviewSwitchChange((on) => previews.setLinkPreviewSwitch(on))
// A new instance, so that an answer still under way can't reach the next practice's cache or switch.
onSessionEnd('left', 'link previews', () => {
  previews = create()
})
