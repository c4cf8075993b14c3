import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'

/** Where the person pastes what they copied. */
export const DIAGNOSTICS_PLACEHOLDER = '[diagnostics pasted below]'

const TEMPLATE = [
  'Hi Kivo support,',
  '',
  'What happened:',
  '',
  '',
  'What I was trying to do:',
  '',
  '',
  DIAGNOSTICS_PLACEHOLDER,
  '',
].join('\n')

/** A link that opens the person's own mail application. */
export function supportMail(subject: string, body = ''): string {
  const link = `mailto:${kivoConfig.supportEmail}?subject=${encodeURIComponent(subject)}`
  return body ? `${link}&body=${encodeURIComponent(body)}` : link
}

export const supportMailto = (): string => supportMail('Kivo support', TEMPLATE)
