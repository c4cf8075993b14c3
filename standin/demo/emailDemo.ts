/*
 * Plays the DNS host and the mailbox side of the practice's email. The seed sets up an address and
 * some sent messages, and the buttons change the practice's email record directly, mostly without
 * calling Kivo. The list of buttons depends on that record: those for a domain appear once there
 * is one, and change as its records are found or lost.
 */
import { approveAtDnsHost, findRecord, isConnected, loseRecord } from '#standin/email/emailDomains.ts'
import { emailOf, sendMail } from '#standin/email/emailRecords.ts'
import { makeAddress } from '#standin/email/emailSetup.ts'
import { askForFreshSignIn } from '#standin/freshSignIn.ts'

import { addressActions } from './addressesDemo.ts'
import type { Demo, DemoAction, DemoService } from './demo.ts'
import { CLIENTS, DAY, DEMO, worldAgo } from './demoPractice.ts'

/**
 * Only the first entry has a `connectHost`; the others carry null.
 */
const DNS_HOSTS = {
  godaddy: { key: 'godaddy', name: 'GoDaddy', connectHost: 'dns-host.example' },
  namecheap: { key: 'namecheap', name: 'Namecheap', connectHost: null },
  other: { key: 'unknown', name: '', connectHost: null },
}

export function emailDemo(service: DemoService): Demo {
  const { world } = service
  // Callers write to the result, so this relies on `emailOf` handing out the stored record and not
  // a copy.
  const email = () => emailOf(world, DEMO.practiceId)

  function domainActions(): DemoAction[] {
    // The buttons act on the last domain in the list. Without a domain there are none.
    const domain = email().domains.at(-1)
    if (!domain) return []
    // The first record not yet found, in list order. Once all are found it is undefined and both
    // buttons for adding a record disappear.
    const next = domain.records.find(({ state }) => state !== 'found')
    return [
      {
        label: `Approve ${domain.name} at its DNS host`,
        run: () => {
          approveAtDnsHost(domain)
          return 'Kivo finds every record at its next check.'
        },
      },
      {
        label: 'Cancel at the DNS host',
        run: () => {
          domain.attempt = { template: 'sending', state: 'returned', host_error: true }
          return 'Kivo offers the other ways to connect.'
        },
      },
      ...(next
        ? [
            {
              label: `Add the next record (${next.purpose})`,
              run: () => {
                findRecord(domain, next)
                return `${next.name} is found at the next check.`
              },
            },
            {
              label: `Add it with a mistake`,
              run: () => {
                // The state is still not `found`, so this record stays the next one and can be
                // added correctly afterwards.
                Object.assign(next, { state: 'wrong_value', mistake: 'doubled_domain' })
                return `${next.name} was added with the domain twice.`
              },
            },
          ]
        : []),
      ...(isConnected(domain)
        ? [
            {
              label: 'Lose a record',
              run: () => {
                // Only the `dkim` records are lost; the domain's others keep their state.
                for (const row of domain.records.filter(({ purpose }) => purpose === 'dkim')) loseRecord(row)
                return 'Settings › Email needs attention.'
              },
            },
          ]
        : []),
    ]
  }

  return {
    title: 'Email',
    // The address is made before the mail is sent. The three messages are dated one, two and three
    // days back through a world with its clock set back, which also signals nobody.
    seed: () => {
      email().offered = true
      makeAddress(email(), DEMO.practiceId, 'willow', 'Willow Counseling')
      for (const [at, client] of [CLIENTS.maya, CLIENTS.jordan, CLIENTS.priya].entries())
        sendMail(worldAgo(world, (at + 1) * DAY), DEMO.practiceId, {
          to: client.email,
          subject: 'Directions to our office',
          text: `Hi ${client.name.split(' ')[0]}, here is how to find us.`,
        })
    },
    actions: () => [
      {
        label: 'Read what was sent',
        run: () => {
          const sent = email().sent.map(({ to, from, subject, text }) => `${from} to ${to}: ${subject}. ${text}`)
          // Shows the last three entries at most.
          return sent.length > 0 ? sent.slice(-3).join(' | ') : 'No email has been sent.'
        },
      },
      {
        label: 'Choose where the next domain’s DNS is',
        fields: [
          {
            name: 'host',
            label: 'DNS host',
            value: [
              { value: 'godaddy', label: 'GoDaddy, which lets Kivo add the records' },
              { value: 'namecheap', label: 'Namecheap, by hand' },
              { value: 'other', label: 'Nobody knows' },
            ],
          },
        ],
        run: ({ host }) => {
          // Any value other than the two named ones, including a missing field, falls back to the
          // first host.
          email().dnsHost = host === 'namecheap' || host === 'other' ? DNS_HOSTS[host] : DNS_HOSTS.godaddy
          return 'Now connect a domain.'
        },
      },
      {
        label: 'Start over without email',
        run: () => {
          const { senders, domains, sent } = email()
          // Setting the length to 0 empties the stored arrays themselves, where assigning to these
          // local names would leave the record as it was. The offer and the chosen DNS host are
          // kept.
          for (const list of [senders, domains, sent]) list.length = 0
          Object.assign(email(), { termsAccepted: null, address: null, fromName: null, setup: null, paused: false })
          return 'Set it up in Settings › Email.'
        },
      },
      {
        label: email().paused ? 'Let the practice send again' : 'Pause sending',
        run: () => {
          // The button's label is read from the same flag, so it changes the next time the page is
          // drawn.
          email().paused = !email().paused
          return 'Settings › Email says so.'
        },
      },
      {
        label: 'Ask for a fresh sign-in',
        run: () => {
          askForFreshSignIn(world)
          return 'The next change to email needs one.'
        },
      },
      ...domainActions(),
      ...addressActions(service),
    ],
  }
}
