export const RETURN_TO = '/home'

export interface PortalParams {
  userCode: string
  deviceCode: string
  productHint: string
  practiceId?: string
  mode?: 'signin' | 'signup'
  /** "device_link" unless the person is sent to enrol a second factor. */
  flow?: string
}

export function buildAuthPortalUrl(
  portal: string,
  { userCode, deviceCode, productHint, practiceId, mode, flow = 'device_link' }: PortalParams,
): string {
  const query =
    mode === 'signup'
      ? { mode, device_code: deviceCode, flow }
      : {
          user_code: userCode,
          device_code: deviceCode,
          product_hint: productHint,
          return_to: RETURN_TO,
          flow,
          ...(practiceId ? { practice_id: practiceId } : {}),
          ...(mode ? { mode } : {}),
        }
  return `${portal}?${new URLSearchParams(query).toString()}`
}

export interface PortalHosts {
  portalHost: string | null
  /** The service's own domain, whose every subdomain may show the portal. */
  domain: string
  /** A development build may sign in on a portal of this very computer. */
  loopbackAllowed: boolean
}

export function isPortalUrl(value: string, { portalHost, domain, loopbackAllowed }: PortalHosts): boolean {
  if (!URL.canParse(value)) return false
  const { protocol, host, hostname } = new URL(value)
  if (loopbackAllowed && protocol === 'http:' && hostname === '127.0.0.1' && host === portalHost) return true
  return protocol === 'https:' && (host === portalHost || host.endsWith(`.${domain}`))
}
