/*
 * Lets someone approve or deny a device that waits for access, after comparing its code. The outer
 * dialog first looks up the pending request and stays in place, with just a Close button, while
 * that loads, fails or finds nothing. A request that is found brings up ApproveRequest, which
 * sends the answer through useAnswerLinkRequest. Closing either dialog leaves the request
 * unanswered.
 */
import { Button } from 'antd'
import { useId } from 'react'

import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { AccountDevice } from '#shared/account/account.ts'
import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Fields } from '#ui/Field.tsx'
import { useNow } from '#ui/useNow.ts'

import { useAnswerLinkRequest } from './approveLinkRequest.ts'
import { requestCopy } from './deviceWords.ts'
import { VerificationCode } from './VerificationCode.tsx'

interface Callbacks {
  onClose: () => void
  onDone: () => void
}

/**
 * The request that the device row names comes first. If it is no longer pending, or the row names
 * none, the first one from the same device is taken. Null leads to the text that this computer
 * can't see the request.
 */
async function requestOf({ device_id: deviceId, pending_request: pending }: AccountDevice) {
  const requests = await window.kivo.deviceLinks.listPending()
  const named = requests.find((request) => request.request_id === pending?.request_id)
  return named ?? requests.find((request) => request.device_id === deviceId) ?? null
}

export function ApproveDeviceModal({ device, ...callbacks }: Callbacks & { device: AccountDevice }) {
  // A key of its own for each opening: a cached request would show the code of an earlier attempt.
  const request = useLoad({ key: ['account', 'linkRequest', useId()], load: () => requestOf(device) })
  if (request.data) return <ApproveRequest request={request.data} {...callbacks} />
  const { onClose } = callbacks
  return (
    <Dialog title="Approve" width={440} footer={<Button onClick={onClose}>Close</Button>} onClose={onClose}>
      <Loaded from={request} what="requests" placeholder={<p>Loading…</p>}>
        {() => (
          <p>
            This computer can’t see that request. It may have been approved or expired, or it needs a device that holds
            those keys. Check Security › Waiting for you.
          </p>
        )}
      </Loaded>
    </Dialog>
  )
}

/**
 * A component of its own, since useAnswerLinkRequest needs a request and a hook can't be called
 * after the early return above.
 */
function ApproveRequest({ request, onClose, onDone }: Callbacks & { request: PendingLinkRequest }) {
  const answer = useAnswerLinkRequest(request, onDone)
  const copy = requestCopy(request, useNow().getTime())
  // Both buttons are disabled while either answer is on its way, so a request can't be approved
  // and denied at once.
  const buttons = (
    <>
      <Button type="text" danger disabled={answer.busy} onClick={() => answer.run('deny')}>
        {copy.deny}
      </Button>
      <Button type="primary" disabled={answer.busy} onClick={() => answer.run('approve')}>
        {answer.isBusy('approve') ? 'Approving…' : 'Approve'}
      </Button>
    </>
  )
  return (
    <Dialog
      title="Approve this device?"
      width={440}
      busy={answer.busy}
      error={answer.error}
      footer={buttons}
      onClose={onClose}
    >
      <Fields>
        <p>
          {copy.title}. {copy.check}
        </p>
        <VerificationCode code={request.verification_code} />
      </Fields>
    </Dialog>
  )
}
