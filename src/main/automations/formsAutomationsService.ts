/*
 * Binds the automations core to the app's signed-in requests and current session, as one shared
 * instance.
 */
import { requireSession } from '#main/core/session/currentSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createFormsAutomations } from './formsAutomationsCore.ts'

export const formsAutomationsService = createFormsAutomations({ request: signedInRequest, requireSession })
