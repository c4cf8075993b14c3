/*
 * Creates call screening on the signed-in request.
 */
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createCallScreening } from './callScreeningCore.ts'

export const callScreening = createCallScreening({ request: signedInRequest })
