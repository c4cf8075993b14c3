/*
 * Covers local landline companies as a group, so the texts say “your phone company” in place of a
 * name. It sits between the fully generic guide and the company ones: the steps are particular to
 * landlines, but the guide object is written out here without companyGuide. CenturyLink appears as
 * an example of an account number format, with its help page linked.
 */
import {
  ACCOUNT_AND_ADDRESS,
  billItem,
  GENERIC_BILL,
  GOES,
  helpLink,
  keepLine,
  type Carrier,
} from '#renderer/porting/guides/guideParts.ts'

export const localCompany: Carrier = {
  // The PIN item writes its own goesIn, where other guides spread GOES.pin, so it can add that a
  // PIN is entered only if the company gives one. The step number in that text is fixed, so it has
  // to follow any renumbering of the form. The bill picture is spread into the account item and
  // not repeated under the names.
  guide: (context) => ({
    carrier: 'your phone company',
    title: 'What to get from your phone company',
    subtitle: 'A local phone company',
    keep: keepLine(
      'current phone',
      context,
      'Don’t cancel the line before the move, or the number has nothing to move from.',
    ),
    items: [
      {
        id: 'account',
        title: 'Your account number',
        body: 'It’s in the top corner of the bill. CenturyLink uses a 9-digit number, or your 10-digit billing number with a 3-digit code after it.',
        ...GOES.account,
        link: helpLink('CENTURYLINK_URL', 'CenturyLink’s help page'),
        ...GENERIC_BILL,
      },
      {
        id: 'names',
        title: 'Name, service address and main number',
        body: 'Copy them exactly as on the bill. The service address is where the line is installed, which can differ from your billing address.',
        field: 'address',
        goesIn: ACCOUNT_AND_ADDRESS,
      },
      {
        id: 'pin',
        title: 'No PIN, usually',
        body: 'Landlines rarely have a transfer PIN. Leave it empty unless the company gives you one.',
        field: 'pin',
        goesIn: 'PIN (step 3), only if they give one',
      },
      {
        id: 'features',
        title: 'Clear anything else on the line',
        body: 'DSL, an alarm or a fax on the same line can block the move. Finish any open order first, such as a move or a change.',
        ...GOES.nowhere,
      },
      billItem('From the last 30 days, showing this number.'),
    ],
  }),
  // Leaves the labels alone and changes the hint texts under them. The PIN hint says to leave the
  // field empty, so nobody goes looking for a code that landlines rarely have.
  hints: () => ({
    accountHint: 'Top corner of the bill.',
    pinHint: 'Landlines rarely have one. Leave it empty unless the company gave you one.',
    addressHint: 'The service address is where the line is installed; it can differ from the billing address.',
  }),
}
