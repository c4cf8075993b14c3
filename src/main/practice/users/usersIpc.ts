/*
 * Connects the user channels to the users service; a reset has its userId checked before it is
 * passed on.
 */
import { checked, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { users } from '#shared/ipcChannels/practice.ts'

import { usersService } from './usersService.ts'

export const userHandlers: HandlersOf<typeof users> = {
  USERS_LIST: usersService.list,
  USERS_RESET_MFA: checked(strings('userId'), ({ userId }) => usersService.resetMfa(userId)),
}
