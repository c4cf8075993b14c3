import { needsFreshSignIn } from '#standin/freshSignIn.ts'
import { isAdmin } from '#standin/lines.ts'
import { refuse, type Answer, type Handler, type Request } from '#standin/router.ts'
import { signedIn, timestamp, type Caller, type World } from '#standin/world.ts'

/** One of the practice's sending addresses. */
export interface SenderRow {
  id: string
  kind: 'practice' | 'personal'
  local_part: string
  /** Both null for an address on the shared sending domain. */
  domain_id: string | null
  domain: string | null
  display_name: string
  owner_sub: string | null
}

export interface DnsRow {
  purpose: string
  name: string
  expected: string
  required: boolean
  state: 'found' | 'looking' | 'not_yet' | 'wrong_value'
  mistake: string | null
  /** What the domain has at this name. */
  found: string[]
}

export interface DomainRow {
  id: string
  name: string
  host: PracticeEmail['dnsHost']
  /** It was connected once. */
  used: boolean
  attempt: { template: string; state: string; host_error: boolean } | null
  records: DnsRow[]
}

/** An e-mail that left the service. The stand-in delivers none; its page lists them. */
export interface SentMail {
  to: string
  from: string
  subject: string
  text: string
  at: string
}

export interface PracticeEmail {
  /** Whether the practice is offered e-mail at all. */
  offered: boolean
  termsAccepted: string | null
  address: string | null
  fromName: string | null
  /** The last set-up, by its idempotency key. */
  setup: { key: string; answer: unknown } | null
  paused: boolean
  teamMaySend: boolean
  senders: SenderRow[]
  domains: DomainRow[]
  /** Who runs the DNS of the next domain, and where it lets Kivo add records; null: nowhere. */
  dnsHost: { key: string; name: string; connectHost: string | null }
  sent: SentMail[]
}

export const emailOf = (world: World, practiceId: string): PracticeEmail =>
  (world.feature<Record<string, PracticeEmail>>('email', () => ({}))[practiceId] ??= {
    offered: false,
    termsAccepted: null,
    address: null,
    fromName: null,
    setup: null,
    paused: false,
    teamMaySend: true,
    senders: [],
    domains: [],
    dnsHost: { key: 'godaddy', name: 'GoDaddy', connectHost: 'dns-host.example' },
    sent: [],
  })

/** Notes an e-mail as sent by the practice. */
export function sendMail(world: World, practiceId: string, mail: Omit<SentMail, 'from' | 'at'>): void {
  const { sent, senders, address } = emailOf(world, practiceId)
  const own = senders.findLast(({ kind, domain }) => kind === 'practice' && domain)
  sent.push({ ...mail, from: own ? `${own.local_part}@${own.domain}` : (address ?? ''), at: timestamp(world) })
}

type EmailHandler = (request: Request, email: PracticeEmail, caller: Caller) => Answer | Promise<Answer>

/** Answers 404 while the practice isn't offered e-mail. */
export const withEmail = (world: World, handler: EmailHandler): Handler =>
  signedIn(world, (request, caller) => {
    const email = emailOf(world, caller.practiceId)
    return email.offered ? handler(request, email, caller) : refuse(404, 'EMAIL_OFF')
  })

/** The same for what only owners and administrators may do. */
export const withEmailAsAdmin = (world: World, handler: EmailHandler): Handler =>
  withEmail(world, (request, email, caller) =>
    isAdmin(world, caller) ? handler(request, email, caller) : refuse(403, 'EMAIL_FORBIDDEN'),
  )

/** For what only owners and administrators may do soon after signing in. */
export const withEmailFresh = (world: World, handler: EmailHandler): Handler =>
  withEmailAsAdmin(world, (request, email, caller) =>
    needsFreshSignIn(world, caller) ? refuse(403, 'FRESH_SIGN_IN_REQUIRED') : handler(request, email, caller),
  )
