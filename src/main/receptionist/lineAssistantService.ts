/*
 * Builds both services once, when the module is first loaded, over one shared signed-in request
 * and session check.
 */
import { requireSession } from '#main/core/session/currentSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createCrisis } from './crisisCore.ts'
import { createLineAssistant } from './lineAssistantCore.ts'

const api = { request: signedInRequest, requireSession }

export const lineAssistant = createLineAssistant(api)
export const crisis = createCrisis(api)
