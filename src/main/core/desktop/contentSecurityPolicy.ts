/*
 * Builds the content security policy headers for the screens and summarises the browser's messages
 * about violations. Configured addresses are cut down to origins, joined into directives and then
 * into one header value. The mode decides whether the narrow policy is enforced or merely reported
 * next to a wide one. In development both also admit local servers.
 */
import type { KivoConfig } from '#shared/account/kivoConfig.ts'

type Addresses = Pick<
  KivoConfig,
  'domain' | 'apiUrl' | 'brokerUrl' | 'signalUrl' | 'storageUrl' | 'picturesUrl' | 'rtcSocketUrl'
>

interface PolicyOptions {
  /** The screens come from the development server, which puts its own scripts into them. */
  dev: boolean
}

export interface CspViolation {
  directive: string
  /**
   * A host name, or "inline" when the message quotes no address, or "unknown" when the address
   * cannot be read.
   */
  host: string
  reportOnly: boolean
}

function originOf(raw: string, protocols: string[]): string | null {
  if (!URL.canParse(raw)) return null
  const { protocol, host, origin } = new URL(raw)
  if (!protocols.includes(protocol) || !host) return null
  return origin === 'null' ? `${protocol}//${host}` : origin
}

/** A build may name a telephony switch on this computer, which has no certificate. */
const loopbackSocket = (url: string) => /^ws:\/\/127\.0\.0\.1:\d+$/.test(url) && url

/**
 * Null and false stand for sources that do not apply. Duplicates are removed per argument, so a
 * string holding several sources counts as one.
 */
const sources = (...all: (string | null | false)[]) => [...new Set(all)].filter(Boolean).join(' ')
const policy = (directives: Record<string, string>) =>
  Object.entries(directives)
    .map(([directive, allowed]) => `${directive} ${allowed}`)
    .join('; ')

const scripts = ({ dev }: PolicyOptions) =>
  sources("'self'", dev && "'unsafe-eval' 'unsafe-inline' http://localhost:* http://127.0.0.1:*")
const developmentServer = ({ dev }: PolicyOptions) =>
  dev && 'http://localhost:* ws://localhost:* http://127.0.0.1:* ws://127.0.0.1:*'

/** The pages run their own scripts alone and reach only the service, its files and the telephony provider. */
export function buildMainCsp(config: Addresses, options: PolicyOptions): string {
  // Used for images and media alike, since both may lie in the storage.
  const storage = originOf(config.storageUrl, ['https:'])
  return policy({
    'default-src': "'self'",
    'script-src': scripts(options),
    'style-src': "'self' 'unsafe-inline'",
    'img-src': sources("'self' data: blob:", storage, originOf(config.picturesUrl, ['https:'])),
    'font-src': "'self' data:",
    'media-src': sources("'self' blob: data:", storage),
    'connect-src': sources(
      "'self'",
      originOf(config.apiUrl, ['https:']),
      originOf(config.brokerUrl, ['https:']),
      originOf(config.signalUrl, ['wss:']),
      originOf(config.rtcSocketUrl, ['wss:']) ?? loopbackSocket(config.rtcSocketUrl),
      developmentServer(options),
    ),
    'frame-src': "'self'",
    'object-src': "'none'",
    'base-uri': "'self'",
    'frame-ancestors': "'none'",
  })
}

/** The wide policy, enforced only while the narrow one is report-only. */
function legacyMainCsp({ domain, storageUrl }: Addresses, options: PolicyOptions): string {
  // Any https or wss address may be connected to here, so the narrow policy can be observed
  // without breaking a connection.
  return policy({
    'default-src': "'self'",
    'script-src': scripts(options),
    'style-src': "'self' 'unsafe-inline'",
    'img-src': "'self' data: https: blob:",
    'font-src': "'self' https: data:",
    'media-src': sources("'self' blob: data:", originOf(storageUrl, ['https:'])),
    'connect-src': sources("'self'", developmentServer(options), 'https: wss:'),
    'frame-src': `'self' https://*.${domain}`,
    'object-src': "'none'",
    'base-uri': "'self'",
    'frame-ancestors': "'none'",
  })
}

export function mainCspHeaders(
  config: Addresses,
  { mode, ...options }: PolicyOptions & { mode: KivoConfig['cspMode'] },
): Record<string, [policy: string]> {
  const narrow = buildMainCsp(config, options)
  // Any mode other than report-only enforces the narrow policy, so an unexpected value ends on the
  // strict side.
  if (mode !== 'report-only') return { 'Content-Security-Policy': [narrow] }
  return {
    'Content-Security-Policy': [legacyMainCsp(config, options)],
    'Content-Security-Policy-Report-Only': [narrow],
  }
}

/** Summarises a console message about a policy violation; null for any other message. */
export function cspViolationSummary(message: unknown): CspViolation | null {
  if (typeof message !== 'string' || !message.includes('Content Security Policy')) return null
  // Finds the first web or socket address directly enclosed in the given quote. Single quotes are
  // tried first, because browsers put the blocked address in them and the directive in double
  // quotes.
  const quoted = (quote: string) =>
    new RegExp(`${quote}((?:https?|wss?)://[^${quote}]*)${quote}`, 'i').exec(message)?.[1]
  const url = quoted("'") ?? quoted('"')
  return {
    directive: /directive:?\s*"([a-z-]+)/i.exec(message)?.[1] ?? 'unknown',
    host: url === undefined ? 'inline' : hostIn(url),
    reportOnly: /report[- ]only/i.test(message),
  }
}

function hostIn(url: string): string {
  // The port is left out, and the length limit keeps huge addresses from being parsed.
  return url.length <= 8192 && URL.canParse(url) ? new URL(url).hostname : 'unknown'
}
