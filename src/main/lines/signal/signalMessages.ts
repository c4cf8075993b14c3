import { logger } from '#main/core/logger.ts'
import { lineSyncService } from '#main/lines/feed/lineSyncService.ts'

import { notifyAfter } from './screenEvents.ts'
import { idIn, parseFrame } from './signalRecords.ts'
import { handlerOf, kindOf, runWork, showNotice } from './signalRegistry.ts'

/** The answer to a ping, and who is online, which no screen shows. */
const IGNORED = ['pong', 'presence:snapshot', 'presence:update']

/** Acts on one frame of the realtime socket. It never throws and waits for nothing. */
export function handleMessage(text: string): void {
  try {
    const frame = parseFrame(text)
    const kind = kindOf(frame)
    const handler = handlerOf(frame)
    if (!handler) {
      if (!IGNORED.includes(kind)) logger.info('signal_unknown_type', { type: kind })
      return
    }
    void showNotice(handler, frame)
    const work = runWork(handler, frame)
    const lineId = idIn(frame.line_id)
    const feed = () => (lineId ? lineSyncService.sync(lineId, idIn(frame.envelope_id)) : lineSyncService.syncAll())
    void notifyAfter(handler.ofLine ? feed() : work, handler.event?.(frame) ?? null)
  } catch {
    logger.warn('signal_parse_error', { length: text.length })
  }
}
