/*
 * Polls for devices that have asked for a line and shows them in one info banner, with a row for
 * each request. Requests are filtered as they are loaded, so the title, the icon and the rows all
 * work from the same set. A row's buttons only hand a line's id to onOpenPhone; nothing here
 * answers a request itself.
 */
import { Button } from 'antd'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'
import { deviceKind, deviceWord, spacedCode } from '#shared/account/devices.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { Banner } from '#ui/Banner.tsx'
import { MonitorIcon, SmartphoneIcon } from '#ui/icons/icons.ts'

const POLL_MS = 30_000
const SHOWN_LINES = 4

/** Requests for a line's key. Those for the practice's key or a forms inbox are answered elsewhere. */
const isLineRequest = ({ scope_type }: PendingLinkRequest) => !scope_type || scope_type === 'line'

function lineRequestsTitle(requests: readonly PendingLinkRequest[]): string {
  const [first, ...others] = requests
  if (!first) return ''
  if (others.length === 0)
    return `${first.requester_name || 'Someone'} wants a line on their ${deviceKind(first.platform)}`
  const kinds = new Set(requests.map(({ platform }) => deviceKind(platform)))
  // The kind is named only when all requests share it. Two phones give "2 phones are asking for a
  // line"; a phone and a computer leave two kinds in the set, so the default applies and the title
  // says "2 devices".
  const [kind = 'device'] = kinds.size === 1 ? kinds : []
  return `${requests.length} ${kind}s are asking for a line`
}

interface PendingRequestsProps {
  lines: readonly LineRecord[]
  onOpenPhone: (lineId: string) => void
}

/** Devices that ask to receive a line. */
export function PendingRequests({ lines, onOpenPhone }: PendingRequestsProps) {
  const { data: requests = [] } = useLoad({
    key: ['numbers', 'requests'],
    load: async () => (await window.kivo.deviceLinks.listPending()).filter(isLineRequest),
    live: { pollMs: POLL_MS },
  })
  if (requests.length === 0) return null
  // The computer icon needs every request to come from a computer; a single other device switches
  // it to the smartphone.
  const Icon = requests.every(({ platform }) => deviceKind(platform) === 'computer') ? MonitorIcon : SmartphoneIcon
  return (
    <Banner
      tone="info"
      title={
        <>
          <Icon size={16} /> {lineRequestsTitle(requests)}
        </>
      }
    >
      {requests.map((request) => (
        <RequestRow key={request.request_id} request={request} lines={lines} onOpenPhone={onOpenPhone} />
      ))}
    </Banner>
  )
}

function RequestRow({ request, lines, onOpenPhone }: PendingRequestsProps & { request: PendingLinkRequest }) {
  const { requester_name, requester_sub, device_name, platform, scopes_requested = [] } = request
  const asked = lines.filter(({ id }) => scopes_requested.includes(id))
  // Offers the lines that the request names. If it names none, or none that is in `lines`, all
  // lines are offered, so the row still has buttons to choose from.
  const targets = asked.length > 0 ? asked : lines
  return (
    <div className="kivo-numbers__request">
      {requester_name || requester_sub} · {device_name || deviceWord(platform)} · code{' '}
      <span className="kivo-numbers__code">{spacedCode(request.verification_code)}</span>
      Which line?
      {targets.slice(0, SHOWN_LINES).map(({ id, display_name, telnyx_number }) => (
        <Button key={id} size="small" onClick={() => onOpenPhone(id)}>
          {display_name || formatPhone(telnyx_number)}
        </Button>
      ))}
      {targets.length > SHOWN_LINES && 'or open Phone on any other line'}
    </div>
  )
}
