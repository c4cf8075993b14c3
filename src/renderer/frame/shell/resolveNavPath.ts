import { toE164Number } from '#shared/clients/phone.ts'
import { isConversationId } from '#shared/messages/messages.ts'

import { ROUTES } from './navRoutes.ts'

/** Where a request to open something leads: to a path of the router, or to a person. */
export type NavTarget = { kind: 'route'; path: string } | { kind: 'contact'; phone: string }

/** Other names that links have for pages of forms. */
const FORMS_ALIASES = new Map([
  ['submissions', '/forms/inbox'],
  ['bundles', '/forms/packets'],
  ['flows', '/forms/automations'],
  ['lists', '/forms/newsletters/lists'],
])

/** Also the short code that a reminder service texts from. */
const PHONE = /^\+?\d{3,15}$/

/** The path itself, if the sidebar has a page there. */
const pageAt = (path: string) => ROUTES.find((page) => page.path === path)?.path
const formsPage = (name: string) => FORMS_ALIASES.get(name) ?? pageAt(`/forms/${name}`)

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
    case 'support':
      return route('/help')
    case 'settings':
      return route(second === 'payments' && !search ? '/settings?tab=payments' : `/settings${search}`)
    case 'team':
      return route(`/team-chat${search}`)
    case 'secure-chat':
      return route(second ? `/messages/secure/${encoded(second)}` : '/messages')
    case 'conversations':
    case 'messages':
      return route(messagesPath(second, rest) + search)
    case 'voicemail':
    case 'voicemails':
      return route('/calls?tab=voicemail')
    case 'contacts':
      return second ? contact(decoded([second, ...rest].join('/'))) : route('/contacts')
    case 'lines':
    case 'numbers':
      return route(`/lines${below(second, ...rest)}${search}`)
    case 'scheduling':
      return route(`/schedule${search}`)
    case 'chatbot':
      return route('/website-chat')
    case 'audit':
      return route('/activity')
    case 'payments':
      return route(`/payments${below(second, ...rest)}${search}`)
    case 'faxes':
    case 'fax':
      return route(`/faxes${below(second, ...rest)}${search}`)
    case 'forms': {
      if (second === 'faxes' || second === 'fax') return route(`/faxes${below(...rest)}${search}`)
      const page = formsPage(second)
      return route((page ? page + below(...rest) : '/forms/inbox') + search)
    }
    case 'inbox':
    case 'submissions':
    case 'bundles':
    case 'flows':
    case 'templates':
      return route(formsPage(first) ?? '/forms/inbox')
    default: {
      const page = pageAt(`/${first}`)
      return route(page ? page + search : '/dashboard')
    }
  }
}

function messagesPath(second: string, rest: string[]): string {
  if ((second === 'secure' || second === 'group') && rest[0]) return `/messages/${second}/${encoded(rest[0])}`
  const asked = decoded([second, ...rest].join('/'))
  if (isConversationId(asked)) return `/messages/${encodeURIComponent(asked)}`
  // Forms hold numbers as clients typed them.
  const phone = toE164Number(asked) ?? (PHONE.test(asked) && asked)
  return phone ? `/messages/${encodeURIComponent(phone)}` : '/messages'
}
