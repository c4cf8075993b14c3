/*
 * Supplies the fallback guide for a provider that has no entry of its own. The texts speak of
 * “your provider” and the checklist asks for every detail the form may need, with a script to read
 * out on the phone. Guide and hints are functions, called when the wording is needed.
 */
import {
  ACCOUNT_AND_ADDRESS,
  billItem,
  GENERIC_BILL,
  GOES,
  keepLine,
  numberWord,
  type Carrier,
} from '#renderer/porting/guides/guideParts.ts'

export const anyProvider: Carrier = {
  // Written out in full instead of through companyGuide, since there is no company name to build
  // the title from. The script carries its own curly quotes at both ends, which the copy button
  // strips. GENERIC_BILL is spread last, so a key it shares with the item would override the one
  // above it.
  guide: (context) => ({
    carrier: 'your provider',
    title: 'What to ask your provider for',
    subtitle: 'Something else',
    script: `“I’m moving my ${numberWord(context)} ${context.phone} to a new provider. Can you give me the account number, the name and service address on the account, and a port-out PIN if you use one?”`,
    keep: keepLine('current', context, 'Cancelling before move day can lose the number for good.'),
    items: [
      {
        id: 'names',
        title: 'Account number, name and service address',
        body: 'The new carrier checks each one against your provider’s records, so copy them exactly as on the bill, suite number included. The service address is where the number is used, which can differ from your billing address.',
        field: 'account_number',
        goesIn: ACCOUNT_AND_ADDRESS,
        ...GENERIC_BILL,
      },
      {
        id: 'btn',
        title: 'The main number on the account',
        body: 'It’s often the number you’re moving. If other numbers stay, ask which one becomes the new main number.',
        ...GOES.btn,
      },
      {
        id: 'pin',
        title: 'A port-out PIN, if they use one',
        body: 'Mobile carriers always use one. Many internet phone providers don’t.',
        ...GOES.pin,
      },
      billItem(
        'From the last 30 days, showing this number. No bill? A screenshot of your online account that shows the number works too.',
      ),
    ],
  }),
  // Asks about a passcode besides the transfer PIN, because an unknown provider may use both.
  hints: () => ({
    passcode: {
      label: 'Account PIN or passcode',
      hint: 'Only if your provider uses one besides the transfer PIN. We send it to the transfer team and don’t keep it.',
    },
  }),
}
