/*
 * Opens an address outside Kivo after decideExternalUrl has judged it. A blocked address is logged
 * and goes no further, an unknown host needs a yes from the person first, and the rest goes
 * straight to the shell. The result tells the caller which of the three happened.
 */
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import type { ShellWindow } from '#shell/api.ts'

import { decideExternalUrl } from './externalLinkRules.ts'

/** "app": the screens' own buttons. "window_open": a page tried to open a window. "message": someone sent the link. */
export type LinkSource = 'app' | 'window_open' | 'message'

/**
 * These are positions in the list of buttons that ask passes on, so both must change together.
 */
const OPEN = 0
const CANCEL = 1

/** Every external link is opened through here. */
export async function openExternalLink(
  raw: unknown,
  { source, parent }: { source: LinkSource; parent?: ShellWindow },
): Promise<'blocked' | 'cancelled' | 'opened'> {
  const decision = decideExternalUrl(raw, kivoConfig, { allowAppSchemes: source === 'app' })
  if (decision.action === 'block') {
    logger.warn('external_link_blocked', { source, reason: decision.reason })
    return 'blocked'
  }
  if (decision.action === 'confirm') {
    const opened = await ask(decision.host, parent)
    logger.info('external_link_confirm', { source, host: decision.host, opened })
    if (!opened) return 'cancelled'
  }
  // This takes the address from the decision, not the raw input, so what opens is exactly what was
  // checked.
  await runtime().shell.openExternal(decision.url)
  return 'opened'
}

async function ask(host: string, given?: ShellWindow): Promise<boolean> {
  const { shell } = runtime()
  const parent = given ?? shell.windows().find((window) => !window.destroyed && window.focused)
  const answer = await shell.ask({
    message: `Open ${host} in your browser?`,
    detail: `This link goes to ${host}, which isn't a Kivo site. Open it only if you trust it.`,
    buttons: ['Open', 'Cancel'],
    defaultButton: CANCEL,
    cancelButton: CANCEL,
    ...(parent && !parent.destroyed ? { parent } : {}),
  })
  // Any answer other than the first button counts as a no.
  return answer === OPEN
}
