import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { onKeyBackupChange } from '#main/keys/backup/recoveryCodesService.ts'
import { deviceLinksService, keyBackup } from '#main/keys/keysService.ts'
import { idIn } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'

import { createPracticeTodos } from './practiceTodosCore.ts'

/** Loaded at the start, since Today is the first page. */
export const practiceTodosService = createPracticeTodos({
  request: signedInRequest,
  backupStatus: keyBackup.status,
  now: () => runtime().now(),
  warn: logger.warn,
})

onSignal('practice_todos_changed', { event: () => ({ type: 'practice-todos' }) })
onSignal('link_request_decided', {
  // Whoever approved the computer may not be on all lines of its person, and only this one may have the others' keys.
  run: async ({ request_id }) => {
    if (request_id) await deviceLinksService.distributePendingMemberKeys()
    return true
  },
  event: ({ request_id }) => ({ type: 'practice-todos', requestId: idIn(request_id) }),
})
onKeyBackupChange(practiceTodosService.forgetBackupCheck)
onSessionEnd('left', 'backup check', practiceTodosService.forgetBackupCheck)
