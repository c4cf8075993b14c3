/*
 * Creates the line panel and the knowledge service on the same signed-in request.
 */
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createAiKnowledge, createAiPanel } from './aiPanelCore.ts'

export const aiPanel = createAiPanel({ request: signedInRequest })
export const aiKnowledgeService = createAiKnowledge({ request: signedInRequest })
