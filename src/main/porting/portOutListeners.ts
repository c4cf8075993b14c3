/*
 * Registers the `port_out` signal when the module is loaded. Each message becomes an event for the
 * app and, if a request waits for an answer and the signed-in role may give one, a desktop notice
 * that leads to it.
 */
import { idInPath } from '#main/core/api/paths.ts'
import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { currentToken } from '#main/core/session/currentSession.ts'
import { decodeJwtPayload } from '#main/core/session/sessionClaims.ts'
import { idIn, type SignalMessage } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'
import { matching, textOf } from '#shared/values/read.ts'

export function portOutNotice({ stage, port_out_id }: SignalMessage, role: string): NotifyRequest | null {
  if (stage !== 'needs_answer' || typeof port_out_id !== 'string') return null
  if (!['owner', 'admin'].includes(role.toLowerCase())) return null
  // The same words serve as `generic`, since they name neither the number nor the provider.
  const words = { title: 'A request to move a Kivo number', body: 'Open Kivo to answer.' }
  return {
    kind: 'other',
    ...words,
    generic: words,
    routeTo: `/lines/port-out/${idInPath(port_out_id)}`,
    key: `port_out:${port_out_id}`,
  }
}

onSignal('port_out', {
  // The stage must be 1 to 24 lower-case letters or underscores; `needs_answer` passes with 12.
  event: ({ port_out_id, stage }) => ({
    type: 'port-out',
    portOutId: idIn(port_out_id),
    stage: matching(stage, /^[a-z_]{1,24}$/),
  }),
  notice: async (message) => portOutNotice(message, textOf(decodeJwtPayload((await currentToken()) ?? '')?.role)),
  noticeFailed: 'port_out_notice_failed',
})
