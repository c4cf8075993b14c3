/*
 * Describes a RingCentral move, which differs from the others in two ways: the authorized person
 * must be a Super Admin, whose username is asked for, and the PIN is a fixed value because the
 * company issues none. Checklist, hints and fixes repeat the same Admin Portal paths, so someone
 * correcting a rejected transfer is sent to the same screens as someone filling in the form.
 */
import { companyGuide, GOES, helpLink, numberWord, type Carrier } from '#renderer/porting/guides/guideParts.ts'

/**
 * Shared by the address and Super Admin items.
 */
const help = helpLink('RC_URL', 'RingCentral’s help page')

export const ringCentral: Carrier = {
  // There is no separate bill item: the account item covers both the number and the statement, and
  // its goesIn names two places, step 3 and step 6. Those step numbers, and step 4 for the signer,
  // are plain text that must match the form. Call-handling rules go in the list because a
  // temporary number would otherwise inherit them during the move.
  guide: (context) =>
    companyGuide('RingCentral', context, {
      kind: `business ${numberWord(context)}`,
      keep: 'Closing the RingCentral account before the move loses the number.',
      items: [
        {
          id: 'address',
          title: 'Company name and service address',
          body: 'Copy them exactly from Admin Portal › Phone System › Company Info › Company Address. With several sites, pick the site there.',
          ...GOES.address,
          link: help,
        },
        {
          id: 'signer',
          title: 'The Super Admin’s username',
          body: 'RingCentral checks that the authorized person is your Super Admin. Find them under Admin Portal › Users › User List › Users with Extensions, with Roles filtered by Super Admin.',
          field: 'signer',
          goesIn: 'Authorized person and username (step 4)',
          link: help,
        },
        {
          id: 'pin',
          title: 'PIN: 0000',
          body: 'RingCentral issues no port-out PINs, so enter 0000.',
          ...GOES.pin,
        },
        {
          id: 'account',
          title: 'Your account number and a recent statement',
          body: 'Both come from a RingCentral statement of the last 30 days. The account number often differs from the phone number.',
          field: 'account_number',
          goesIn: 'Account number (step 3) and Proof (step 6)',
        },
        {
          id: 'rules',
          title: 'Take it out of call handling',
          body: 'During the move RingCentral swaps the number for a temporary one. Remove the number from your call-handling rules first, or the temporary one takes its place there.',
          ...GOES.nowhere,
        },
      ],
    }),
  // The value 0000 is spelled out in the checklist, in this hint, and in the fix as both
  // placeholder and advice. All of these have to agree, since the user may meet any one of them
  // alone.
  hints: () => ({
    accountHint: 'On your RingCentral statement. It’s often different from your phone number.',
    pinHint: 'RingCentral doesn’t issue PINs: enter 0000.',
    addressHint:
      'Exactly as in Admin Portal › Phone System › Company Info. The authorized person is your RingCentral Super Admin.',
    username: {
      label: 'Authorized username',
      hint: 'The Super Admin’s username, exactly as in Admin Portal › Users › User List (filter Roles by Super Admin).',
    },
  }),
  fixes: {
    pin: { placeholder: '0000', how: () => 'RingCentral doesn’t issue PINs: enter 0000.' },
    accountNumber: 'It’s on your RingCentral statement; it’s often different from your phone number.',
    onFile: {
      name: 'Use the company name in Admin Portal › Phone System › Company Info, exactly',
      address: 'Use the company address in Admin Portal › Phone System › Company Info, exactly',
    },
    signer:
      'The authorized person has to be a Super Admin: Admin Portal › Users › User List, filter Roles by Super Admin. Change the name; they sign the letter again.',
  },
}
