/*
 * Shows one pending request of a device, with the code to compare and what linking would change.
 * It loads the requester's further lines, words the consequences from them, and hands everything
 * to `onLink` as one `LinkApproval`. The card approves nothing itself: the parent does, and
 * reports progress back through `busy` and `linking`.
 */
import { Button } from 'antd'

import { DeviceIcon } from '#renderer/account/devices/DeviceIcon.tsx'
import { VerificationCode } from '#renderer/account/devices/VerificationCode.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { formatExpiry, type PendingLinkRequest } from '#shared/account/deviceLinks.ts'
import { deviceKind } from '#shared/account/devices.ts'
import type { DeviceLink } from '#shared/account/keyApi.ts'
import { Hint } from '#ui/Hint.tsx'
import { useNow } from '#ui/useNow.ts'

import { alsoGives, heldPhone, requesterText } from './linkWords.ts'

/**
 * Made at the click, so the parent needs no knowledge of the further lines. `lineIds` starts with
 * the card's own line, followed by the others.
 */
export interface LinkApproval {
  request: PendingLinkRequest
  lineIds: string[]
  /** What to say afterwards. */
  done: string
}

interface LinkRequestCardProps {
  request: PendingLinkRequest
  lineId: string
  line: string
  /** The phone that gets the line now. */
  phone: DeviceLink | undefined
  busy: boolean
  /**
   * This narrows `busy` down to the card's own Link button, which then shows a spinner. With
   * `busy` alone, Link is merely disabled; Cancel is disabled by `busy` in either case.
   */
  linking: boolean
  onLink: (approval: LinkApproval) => void
  onDismiss: () => void
}

/** A device that asks for the line. */
export function LinkRequestCard(props: LinkRequestCardProps) {
  const { request, lineId, line, phone, busy, linking } = props
  // Renders the card anew each second, which keeps the countdown next to the buttons moving.
  const now = useNow('second').getTime()
  const { request_id, requester_sub, platform, device_id } = request
  // Until the answer is there, `others` is empty, and the card mentions and passes on only its own
  // line.
  const { data: others = [] } = useLoad({
    key: ['lineDialogs', 'otherLines', request_id, lineId],
    load: () => window.kivo.deviceLinks.linesForRequester(requester_sub, lineId),
  })
  const kind = deviceKind(platform)
  const who = requesterText(request)
  // A computer moves no phone off the line, and neither does the phone that already has it and
  // asks again with the same `device_id`.
  const movesPhone = kind !== 'computer' && phone && phone.device_id !== device_id
  // With the name "iPhone", the line "Front desk" and no other lines this reads "iPhone now gets
  // Front desk."
  const done = `${request.device_name || `The ${kind}`} now gets ${line}${alsoGives(others.length)}.`
  return (
    <div className="kivo-device-linking__card" data-asks>
      <DeviceIcon platform={platform} />
      <div>
        <strong>{`“${who}” would like to link with ${line}`}</strong>
        <Hint>{`Confirm that this code is displayed on ${who}:`}</Hint>
        <VerificationCode code={request.verification_code} />
        {movesPhone && (
          <p className="kivo-device-linking__warning">{`Linking it moves ${line} off ${heldPhone(phone)}.`}</p>
        )}
        {others.length > 0 && (
          <Hint>
            {`Also gives this ${kind} ${others.map(({ name }) => name).join(', ')}, since they are on ${others.length > 1 ? 'those lines' : 'that line'} too.`}
          </Hint>
        )}
        <div className="kivo-device-linking__buttons">
          <Button
            type="primary"
            disabled={busy && !linking}
            loading={linking}
            onClick={() => props.onLink({ request, lineIds: [lineId, ...others.map(({ id }) => id)], done })}
          >
            Link
          </Button>
          <Button disabled={busy} onClick={props.onDismiss}>
            Cancel
          </Button>
          <small>{`New code in ${formatExpiry(request.code_expires_at ?? request.expires_at, now)}`}</small>
        </div>
      </div>
    </div>
  )
}
