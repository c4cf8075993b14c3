import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { idleLockService, lockChanged } from '#main/signIn/lockService.ts'

import { paymentLinks } from './paymentLinks.ts'

onSessionEnd('left', 'payment links', paymentLinks.clear)
lockChanged.add(() => {
  if (idleLockService.isLocked()) paymentLinks.clear()
})
