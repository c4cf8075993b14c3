import { useAction } from '#renderer/data/saving/useAction.ts'
import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'
import { firstName } from '#shared/values/words.ts'

/** Hands a waiting device the keys it asked for, or else those of its owner's lines that this computer holds. */
export async function approveLinkRequest(request: PendingLinkRequest): Promise<void> {
  const lineIds = request.scope_type === 'practice' ? [] : await linesToApprove(request)
  await window.kivo.deviceLinks.approve(request.request_id, lineIds)
}

async function linesToApprove(request: PendingLinkRequest): Promise<string[]> {
  if (request.scopes_requested?.length) return request.scopes_requested
  const lines = await window.kivo.deviceLinks.linesForRequester(request.requester_sub)
  if (lines.length > 0) return lines.map(({ id }) => id)
  const name = firstName(request.requester_name) ?? 'this person'
  throw new Error(`This computer doesn’t hold any of ${name}’s lines. Approve from a computer that does.`)
}

/** Approves or denies one request; `isBusy('approve')` tells which of the two is running. */
export const useAnswerLinkRequest = (request: PendingLinkRequest, onDone: () => unknown) =>
  useAction(
    (answer: 'approve' | 'deny') =>
      answer === 'approve' ? approveLinkRequest(request) : window.kivo.deviceLinks.deny(request.request_id),
    { check: ['account'], inline: true, keyOf: (answer) => answer, onDone },
  )
