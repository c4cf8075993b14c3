/*
 * Describes an Ooma move, where the details have to be asked for by phone because the company
 * doesn't publish them. The guide therefore opens with that admission and adds a call script, and
 * the items are questions to ask rather than places to look.
 */
import {
  anyBill,
  callScript,
  companyGuide,
  GOES,
  numberWord,
  type Carrier,
} from '#renderer/porting/guides/guideParts.ts'

export const ooma: Carrier = {
  // The honest line promises three things, which are the account number, the PIN and the service
  // address; the bill follows as a fourth item that isn't asked for on the call. Adding or
  // removing a question means changing that count too.
  guide: (context) =>
    companyGuide('Ooma', context, {
      kind: numberWord(context),
      honest: 'Ooma doesn’t publish these. Call them and ask for these three things:',
      script: callScript(context),
      keep: 'Cancelling before move day can lose the number for good.',
      items: [
        {
          id: 'account',
          title: 'Your account number',
          body: 'Ask which number they use as the account number.',
          ...GOES.account,
        },
        { id: 'pin', title: 'Any port-out PIN', body: 'Only if they give you one.', ...GOES.pin },
        {
          id: 'address',
          title: 'The service address they have on file',
          body: 'Use it exactly as they tell you, suite number included.',
          ...GOES.serviceAddress,
        },
        anyBill('Ooma'),
      ],
    }),
  // Keeps the passcode apart from the port-out PIN, as the two go in different fields.
  hints: () => ({
    accountHint: 'Ask Ooma which number they use as the account number.',
    pinHint: 'Only if Ooma gave you one.',
    passcode: {
      label: 'Account password or passcode',
      hint: 'Only if Ooma asks for one besides the PIN. We send it to the transfer team and don’t keep it.',
    },
  }),
}
