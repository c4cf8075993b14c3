/*
 * Describes a Grasshopper move, which turns on one document: the customer service record that
 * support sends on request. The checklist, the hints and the fixes all send the user back to that
 * record, so the same name, address and account number are copied at each point.
 */
import {
  ACCOUNT_AND_ADDRESS,
  anyBill,
  companyGuide,
  GOES,
  helpLink,
  numberWord,
  type Carrier,
} from '#renderer/porting/guides/guideParts.ts'

export const grasshopper: Carrier = {
  // Asking for the CSR comes first because the next item copies from it, and it can take up to 72
  // hours to arrive. The paid account item leads to no form field; it is a condition to meet
  // before sending.
  guide: (context) =>
    companyGuide('Grasshopper', context, {
      kind: numberWord(context),
      keep: 'Your Grasshopper account stays open after the move; contact them to cancel it then. Moves take 2 to 18 business days.',
      items: [
        {
          id: 'csr',
          title: 'Ask Grasshopper for your CSR',
          body: 'That’s the customer service record. Grasshopper Support sends it within 72 hours, with the PIN if you need one.',
          ...GOES.nowhere,
          link: helpLink('GRASSHOPPER_URL', 'Grasshopper’s help page'),
        },
        {
          id: 'details',
          title: 'Name, address and account number from the CSR',
          body: 'Copy them exactly as the CSR shows them.',
          field: 'account_number',
          goesIn: ACCOUNT_AND_ADDRESS,
        },
        {
          id: 'paid',
          title: 'A paid account with no balance',
          body: 'Numbers of a free trial can’t transfer out.',
          ...GOES.nowhere,
        },
        anyBill('Grasshopper'),
      ],
    }),
  // The PIN is worded as optional, matching the checklist, where support includes one if it is
  // needed.
  hints: () => ({
    accountHint: 'From the CSR Grasshopper sent you.',
    pinHint: 'Only if the CSR includes one.',
    addressHint: 'Exactly as on the CSR Grasshopper sent you.',
  }),
  fixes: {
    pin: { how: () => 'The PIN comes with your CSR from Grasshopper Support.' },
    accountNumber: 'Use the account number on the CSR Grasshopper sent you.',
    onFile: {
      name: 'Use the name on the CSR Grasshopper sent you (it can take up to 72 hours)',
      address: 'Use the service address on the CSR Grasshopper sent you (it can take up to 72 hours)',
    },
  },
}
