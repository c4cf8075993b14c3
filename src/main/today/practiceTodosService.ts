import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { onKeyBackupChange } from '#main/keys/backup/recoveryCodesService.ts'
import { keyBackup } from '#main/keys/keysService.ts'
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
  event: ({ request_id }) => ({ type: 'practice-todos', requestId: idIn(request_id) }),
})
onKeyBackupChange(practiceTodosService.forgetBackupCheck)
onSessionEnd('left', 'backup check', practiceTodosService.forgetBackupCheck)
