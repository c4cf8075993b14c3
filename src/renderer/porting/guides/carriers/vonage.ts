/*
 * Describes how to leave Vonage, where the account has to stay open until the move is done and no
 * transfer PIN exists. The checklist, the form hint and the advice after a rejected PIN each deal
 * with that missing PIN, so they have to be changed together.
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

export const vonage: Carrier = {
  // The PIN item keeps `field: 'pin'` although nothing is needed, so that the form and a PIN
  // rejection can still find its explanation. The account item covers two answers but is filed
  // under `account_number` alone, so a lookup for `address` finds nothing.
  guide: (context) =>
    companyGuide('Vonage', context, {
      kind: numberWord(context),
      keep: 'Numbers can’t transfer once a Vonage account is cancelled.',
      items: [
        {
          id: 'cancel',
          title: 'Set a future cancellation date, not today',
          body: 'For Vonage Business: after you send this transfer, request cancellation in the Admin Portal with a date in the future. Push it later if the move isn’t done by then, because a cancelled account can’t transfer.',
          ...GOES.nowhere,
          link: helpLink('VONAGE_URL', 'Vonage’s help page'),
        },
        {
          id: 'account',
          title: 'Account number and service address',
          body: 'Ask Vonage for your account number and the service address they have on file.',
          field: 'account_number',
          goesIn: ACCOUNT_AND_ADDRESS,
        },
        {
          id: 'pin',
          title: 'No PIN needed',
          body: 'Vonage Business uses no transfer PIN. If you’re asked for one, any 4 digits work. The Vonage Security PIN is for calling Vonage, not for this.',
          field: 'pin',
          goesIn: 'PIN (step 3): leave it empty',
        },
        anyBill('Vonage'),
      ],
    }),
  hints: () => ({ pinHint: 'Vonage Business doesn’t use one. Leave it empty.' }),
  fixes: { pin: { how: () => 'Vonage Business doesn’t use a PIN: enter any 4 digits.' } },
}
