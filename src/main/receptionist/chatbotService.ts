import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createChatbotCore } from './chatbotCore.ts'

export const chatbotService = createChatbotCore({ request: signedInRequest })
