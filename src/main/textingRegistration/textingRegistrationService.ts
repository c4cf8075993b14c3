/*
 * Wires the texting registration core to signed-in requests and the session, as one shared
 * instance.
 */
import { requireSession } from '#main/core/session/currentSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createTextingRegistration } from './textingRegistrationCore.ts'

export const textingRegistration = createTextingRegistration({ request: signedInRequest, requireSession })
