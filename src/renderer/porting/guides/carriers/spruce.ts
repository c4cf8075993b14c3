/*
 * Describes a Spruce move, which starts inside Spruce: an admin requests the transfer, and Spruce
 * then posts the details in a conversation in its app. The later items, the hints and the fixes
 * all refer to that message, so the user copies from one place. Phone and fax numbers follow the
 * same list, with the wording chosen from the context.
 */
import { ACCOUNT_AND_ADDRESS, companyGuide, GOES, helpLink, type Carrier } from '#renderer/porting/guides/guideParts.ts'

export const spruce: Carrier = {
  // context.fax picks both the kind and the path in the first step: a fax number is sent to
  // Settings › Fax › Fax Numbers, any other to Settings › Phone, where a box must also be ticked.
  // The details item is tied to the pin field, although its goesIn text names the account and
  // address, because one message from Spruce answers them all.
  guide: (context) =>
    companyGuide('Spruce', context, {
      kind: context.fax ? 'fax number' : 'phone number',
      keep: 'Moving the number doesn’t cancel Spruce. Keep the account 48 hours after the move in case anything needs fixing, then cancel it yourself.',
      items: [
        {
          id: 'start',
          title: 'Ask Spruce to transfer it out',
          body: context.fax
            ? 'On a computer, an admin opens the number under Settings › Fax › Fax Numbers, chooses Transfer Number Out of Spruce, picks the new provider and requests the transfer.'
            : 'On a computer, an admin opens the number under Settings › Phone › Phone Numbers › Number Settings, chooses Transfer Number Out of Spruce, ticks the box to confirm, picks the new provider and requests the transfer.',
          ...GOES.nowhere,
          link: helpLink('SPRUCE_URL', 'Spruce’s help page'),
        },
        {
          id: 'details',
          title: 'The details Spruce sends you',
          body: 'Spruce posts the service address, the PIN and the rest in the Team Spruce conversation in its app. Use them exactly as sent.',
          field: 'pin',
          goesIn: ACCOUNT_AND_ADDRESS,
        },
        {
          id: 'proof',
          title: 'Proof of the number',
          body: 'A screenshot of the porting details Spruce sent you, or a recent Spruce invoice.',
          ...GOES.proof,
        },
      ],
    }),
  // The phrase “exactly as sent” comes back in several texts because the details must match what
  // Spruce holds. The onFile lines further down have no closing full stop, unlike the other fixes,
  // so a new one should keep that form.
  hints: () => ({
    intro: 'Use the details Spruce posted in the Team Spruce conversation, exactly as sent.',
    accountHint: 'As Spruce sent it in the Team Spruce conversation.',
    pinHint: 'The PIN Spruce sent you.',
    addressHint: 'The service address Spruce sent you, exactly.',
  }),
  fixes: {
    pin: { how: () => 'Use the PIN Spruce posted in the Team Spruce conversation.' },
    accountNumber: 'Use the account number Spruce sent you in the Team Spruce conversation.',
    onFile: {
      name: 'Use the name Spruce posted in the Team Spruce conversation, exactly',
      address: 'Use the service address Spruce posted in the Team Spruce conversation, exactly',
    },
  },
}
