/*
 * Shows the office that referred a client, with its fax number and its referrals this year, and
 * passes office and client on to openSendFax when the user wants to send an update.
 */
import { referredClients } from '#renderer/fax/model/faxRules.ts'
import { faxClientOf, openSendFax } from '#renderer/fax/send/openSendFax.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { FaxContact } from '#shared/practice/fax.ts'
import { dots, plural } from '#shared/values/words.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'

import { AboutActions, AboutBlock, AboutSub } from './AboutBlock.tsx'

export interface ReferredByProps {
  contact: PersonRecord
  contacts: readonly PersonRecord[]
  office: FaxContact
  /**
   * When false, the link stays in view but is disabled.
   */
  canSend: boolean
  now: number
}

export function ReferredBy({ contact, contacts, office, canSend, now }: ReferredByProps) {
  // Counted over all the contacts given, not just this one. A count of zero drops the phrase,
  // leaving the fax number alone.
  const { count } = referredClients(office, contacts, now)
  const send = () => openSendFax({ faxContactId: office.id, to: office.faxNumber, client: faxClientOf(contact) })
  return (
    <AboutBlock label="Referred by">
      <p>{office.name}</p>
      <AboutSub>
        <PhoneDigits>
          {dots(`Fax ${formatPhone(office.faxNumber)}`, count > 0 && `${plural(count, 'referral')} this year`)}
        </PhoneDigits>
      </AboutSub>
      <AboutActions>
        <LinkButton disabled={!canSend} onClick={send}>
          Fax them an update
        </LinkButton>
      </AboutActions>
    </AboutBlock>
  )
}
