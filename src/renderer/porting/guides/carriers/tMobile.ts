/*
 * Sets out what someone needs to move a number away from T-Mobile, as plain data with a few small
 * functions. The `guide` function builds the checklist through `companyGuide`, which adds the
 * title, subtitle and keep note around these items. The other two parts are read apart from it:
 * `accountHints` lays `hints` over its own defaults, and `fixHelp` takes `fixes` once a transfer
 * has been sent back.
 */
import {
  billItem,
  companyGuide,
  GOES,
  helpLink,
  numberWord,
  type Carrier,
} from '#renderer/porting/guides/guideParts.ts'

/**
 * Shared by the lock and PIN items; the account number has a help page of its own.
 */
const help = helpLink('TMO_URL', 'T-Mobile’s help page')

export const tMobile: Carrier = {
  // The PIN item writes out `field` and `goesIn` instead of spreading `GOES.pin`, because two
  // secrets are typed there. Since its `goesIn` contains the word "passcode", `hints` has to
  // return a `passcode`, and guideFor.test.ts fails if it doesn't.
  guide: (context) =>
    companyGuide('T-Mobile', context, {
      kind: `mobile ${numberWord(context)}`,
      keep: 'Don’t cancel T-Mobile before the move, or the number has nothing to move from.',
      items: [
        {
          id: 'lock',
          title: 'Turn off Port Out Protection',
          body: 'While it’s on for the line, T-Mobile refuses the transfer. Only the Primary Account Holder can turn it off, in the T-Life app or on T-Mobile’s website with their T-Mobile ID.',
          ...GOES.nowhere,
          link: help,
        },
        {
          id: 'account',
          title: 'Your account number',
          body: 'It has 9 digits and is on your bill and in your account. It isn’t your phone number.',
          ...GOES.account,
          link: helpLink('TMO_ACCOUNT_URL', 'T-Mobile’s help page'),
        },
        billItem('Download last month’s bill as a PDF from T-Mobile’s website. It must be from the last 30 days.'),
        {
          id: 'pin',
          title: 'Your Temporary Port Out PIN, last',
          body: 'The Primary Account Holder makes one for the line: in T-Life under Account › gear › Permissions & controls › Transfer PIN, or on T-Mobile’s website. T-Mobile also asks for the PIN or passcode of the account, which has its own field.',
          field: 'pin',
          goesIn: 'PIN and Account PIN or passcode (step 3)',
          link: help,
          shots: ['tmo-1-transfer-pin'],
        },
      ],
    }),
  // Keys left out here, such as `heading` and `intro`, keep the defaults of `accountHints`.
  hints: () => ({
    accountHint: '9 digits, on your T-Mobile bill or account.',
    pinLabel: 'Temporary Port Out PIN',
    pinHint: 'The Primary Account Holder makes it in T-Life › Permissions & controls › Transfer PIN.',
    addressHint: 'Only the Primary Account Holder can authorize this.',
    passcode: {
      label: 'Account PIN or passcode',
      hint: 'T-Mobile asks for this too: the PIN or passcode on your T-Mobile account. We send it to the transfer team and don’t keep it.',
    },
  }),
  fixes: {
    pin: {
      label: 'New Temporary Port Out PIN',
      // Ignores the `madeOn` clause, as this advice doesn't say how long a PIN lasts. With no
      // `placeholder` given, `fixHelp` shows "PIN" in the field.
      how: () =>
        'Check Port Out Protection is off for the line, then make a new Temporary Port Out PIN: T-Life › Account › gear › Permissions & controls › Transfer PIN.',
    },
    accountNumber: 'It’s 9 digits, on your T-Mobile bill or account. It isn’t your phone number.',
    signer:
      'Only the primary account holder can do this. Put their name as the authorized person; they sign the letter again.',
  },
}
