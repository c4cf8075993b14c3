import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'

const pinsOf = (...names: string[]) => names.map((name) => process.env[name]).filter((pin): pin is string => !!pin)

// A pin belongs to the real service's host, wherever this build or launch sends its calls.
const CERT_PINS: Readonly<Record<string, string[]>> = {
  [`api.${kivoConfig.domain}`]: pinsOf('API_CERT_PIN', 'API_CERT_PIN_BACKUP'),
  [`signal.${kivoConfig.domain}`]: pinsOf('SIGNAL_CERT_PIN', 'SIGNAL_CERT_PIN_BACKUP'),
}

/**
 * Asked when the verification of a server's certificate has failed. A pin is the certificate's SHA-256 fingerprint in
 * capital hexadecimal pairs with colons between them.
 */
export function certificateIsPinned(host: string, fingerprint: string, pins = CERT_PINS[host] ?? []): boolean {
  if (pins.length === 0) return false
  if (pins.includes(fingerprint)) return true
  logger.error('cert_pin_mismatch', { host, seen: fingerprint, expected_count: pins.length })
  return false
}
