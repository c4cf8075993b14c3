import { addressRecords, dropReaders, loseAddressKey } from '#standin/email/addressKeyRecords.ts'
import { approveAtDnsHost, claimDomain } from '#standin/email/emailDomains.ts'
import { emailOf, type SenderRow } from '#standin/email/emailRecords.ts'

import type { DemoAction, DemoService } from './demo.ts'
import { DEMO } from './demoPractice.ts'

/** What happens to the practice's addresses elsewhere. */
export function addressActions({ world }: DemoService): DemoAction[] {
  const email = emailOf(world, DEMO.practiceId)
  const own = email.senders.find(({ owner_sub }) => owner_sub === DEMO.owner)
  if (!own) return [{ label: 'Give the practice a domain and its addresses', run: addAddresses }]

  function addAddresses(): string {
    const domain = claimDomain(email, 'willowcounseling.example')
    approveAtDnsHost(domain)
    email.address ??= 'willow@mail.kivo.example'
    email.fromName ??= 'Willow Counseling'
    const sender = (local_part: string, more: Partial<SenderRow> = {}): SenderRow => ({
      id: `sender-${local_part}`,
      kind: 'practice',
      local_part,
      domain_id: domain.id,
      domain: domain.name,
      display_name: 'Willow Counseling',
      owner_sub: null,
      ...more,
    })
    const dana = { kind: 'personal', owner_sub: DEMO.owner, display_name: 'Dana Reyes, Willow Counseling' } as const
    email.senders.push(sender('hello'), sender('billing'), sender('dana', dana))
    return 'They are in Settings › Email addresses.'
  }

  return [
    {
      label: 'Change who reads Dana’s address elsewhere',
      run: () => {
        const { lists, readers } = addressRecords(world)
        dropReaders(world, DEMO.practiceId, own, readers[own.id] ?? [])
        readers[own.id] = []
        lists[own.id] = null
        return 'Dana is asked to confirm who reads it.'
      },
    },
    {
      label: 'Lose the key of Dana’s address',
      run: () => {
        loseAddressKey(world, DEMO.practiceId, own.id)
        return 'Nobody can read new emails to it before Dana’s computer makes a new key.'
      },
    },
  ]
}
