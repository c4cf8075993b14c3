import { isConversationId } from '#shared/messages.ts'

/** Where a request to open something leads: to a path of the router, or to a person. */
export type NavTarget = { kind: 'route'; path: string } | { kind: 'contact'; phone: string }

const FORMS_SEGMENTS = new Map([
  ['inbox', '/forms/inbox'],
  ['submissions', '/forms/inbox'],
  ['sent', '/forms/sent'],
  ['my-forms', '/forms/my-forms'],
  ['packets', '/forms/packets'],
  ['bundles', '/forms/packets'],
  ['templates', '/forms/templates'],
  ['automations', '/forms/automations'],
  ['flows', '/forms/automations'],
  ['newsletters', '/forms/newsletters'],
  ['lists', '/forms/newsletters/lists'],
])

/** Also the short code that a reminder service texts from. */
const PHONE = /^\+?\d{3,15}$/

const route = (path: string): NavTarget => ({ kind: 'route', path })
const contact = (phone: string): NavTarget => ({ kind: 'contact', phone })

export function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Encodes once, also what its sender has encoded already. */
const encoded = (segment: string) => encodeURIComponent(decoded(segment))

/**
 * Understands every path that anything asks for: deep links, the tray, notices, the call window, the path from before a
 * restart, and buttons on the screens.
 */
export function resolveNavPath(raw: string): NavTarget {
  const path = raw.trim()
  if (path.startsWith('/contact/')) return contact(decoded(path.slice('/contact/'.length)))

  const [base = '', query = ''] = path.split('?')
  const search = query && `?${query}`
  const [first = '', second = '', ...rest] = base.split('/').filter(Boolean)
  const below = (...segments: string[]) =>
    segments
      .filter(Boolean)
      .map((segment) => `/${encoded(segment)}`)
      .join('')

  switch (first) {
    case 'help':
    case 'support':
      return route('/help')
    case 'settings':
      return route(second === 'payments' && !search ? '/settings?tab=payments' : `/settings${search}`)
    case 'team':
    case 'team-chat':
      return route(`/team-chat${search}`)
    case 'secure-chat':
      return route(second ? `/messages/secure/${encoded(second)}` : '/messages')
    case 'conversations':
    case 'messages':
      return route(messagesPath(second, rest) + search)
    case 'calls':
      return route(`/calls${search}`)
    case 'voicemail':
    case 'voicemails':
      return route('/calls?tab=voicemail')
    case 'contacts':
      return second ? contact(decoded([second, ...rest].join('/'))) : route('/contacts')
    case 'lines':
    case 'numbers':
      return route(`/lines${below(second, ...rest)}${search}`)
    case 'schedule':
    case 'scheduling':
      return route(`/schedule${search}`)
    case 'website-chat':
    case 'chatbot':
      return route('/website-chat')
    case 'activity':
    case 'audit':
      return route('/activity')
    case 'payments':
      return route(`/payments${below(second, ...rest)}${search}`)
    case 'faxes':
    case 'fax':
      return route(`/faxes${below(second, ...rest)}${search}`)
    case 'forms': {
      if (second === 'faxes' || second === 'fax') return route(`/faxes${below(...rest)}${search}`)
      const page = FORMS_SEGMENTS.get(second)
      return route((page ? page + below(...rest) : '/forms/inbox') + search)
    }
    case 'inbox':
    case 'submissions':
    case 'bundles':
    case 'flows':
    case 'templates':
      return route(FORMS_SEGMENTS.get(first) ?? '/forms/inbox')
    default:
      return route('/dashboard')
  }
}

function messagesPath(second: string, rest: string[]): string {
  if (second === 'secure' && rest[0]) return `/messages/secure/${encoded(rest[0])}`
  const asked = decoded([second, ...rest].join('/'))
  return isConversationId(asked) || PHONE.test(asked) ? `/messages/${encodeURIComponent(asked)}` : '/messages'
}
