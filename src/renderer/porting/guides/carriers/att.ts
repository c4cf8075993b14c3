/*
 * Holds two AT&T guides, one for landlines and one for mobile numbers, since the two need
 * different steps and PIN rules. Both are built through companyGuide from the same keep line, bill
 * item, account link and base fixes defined at the top. Each names the other in switchVariant, so
 * a user who landed on the wrong one can cross over in either direction. A change to a shared
 * constant shows up in both guides.
 */
import {
  ACCOUNT_AND_ADDRESS,
  billItem,
  companyGuide,
  GENERIC_BILL,
  GOES,
  helpLink,
  numberWord,
  type Carrier,
  type CarrierFixes,
} from '#renderer/porting/guides/guideParts.ts'

const keep = 'Don’t cancel or disconnect AT&T before the move, or the number has nothing to move from.'
/**
 * One item object placed in both lists, so its text has to suit a landline and a mobile account
 * alike.
 */
const bill = billItem('Download last month’s bill as a PDF from your AT&T account. It must be from the last 30 days.')
/**
 * Used twice in the mobile guide, for the account lock and for the PIN.
 */
const pinHelp = helpLink('ATT_PIN_URL', 'AT&T’s help page')
const accountHelp = helpLink('ATT_ACCOUNT_URL', 'AT&T’s help page')

/**
 * The fixes that hold for both kinds of line. Landlines use this object as it is; mobile spreads
 * it and adds a pin entry.
 */
const fixes: CarrierFixes = {
  accountNumber: 'On your AT&T bill, under the page number or issue date. It isn’t your phone number.',
  signer:
    'Only the primary account holder can do this. Put their name as the authorized person; they sign the letter again.',
}

/**
 * Has no pin entry among its fixes, in line with its own advice to leave the PIN empty unless AT&T
 * gives one.
 */
export const attLandline: Carrier = {
  // Open orders come first because they get the transfer rejected, whatever else the form says.
  // The names item is filed under the address field, although its text also covers the name and
  // the main number.
  guide: (context) =>
    companyGuide('AT&T', context, {
      kind: 'home or business line',
      switchVariant: { label: 'It’s a mobile number', to: 'mobile' },
      keep,
      items: [
        {
          id: 'orders',
          title: 'Finish any open AT&T orders',
          body: 'AT&T rejects the transfer while a move or a change is still in progress. DSL, an alarm or a fax on the line can block it too.',
          ...GOES.nowhere,
          link: helpLink('ATT_WHOLESALE_URL', 'AT&T’s rules'),
        },
        {
          id: 'account',
          title: 'Your account number',
          body: 'It’s on your AT&T bill under the issue date, and in the overview of your online account.',
          ...GOES.account,
          link: accountHelp,
          shots: ['att-2-bill-account-number'],
        },
        {
          id: 'names',
          title: 'Name, service address and main number',
          body: 'Copy them exactly as on the bill. The service address is where the line is installed. If other numbers stay with AT&T, ask which one becomes the new main number.',
          field: 'address',
          goesIn: ACCOUNT_AND_ADDRESS,
          ...GENERIC_BILL,
        },
        bill,
        {
          id: 'pin',
          title: 'A PIN, only if AT&T gives you one',
          body: 'AT&T publishes no transfer PIN for landlines. Leave it empty unless AT&T gives you one.',
          ...GOES.pin,
        },
      ],
    }),
  hints: () => ({
    accountHint: 'On your AT&T bill, under the issue date.',
    pinHint: 'Landlines usually have none. Leave it empty unless AT&T gave you one.',
    addressHint: 'The service address is where the line is installed; it can differ from the billing address.',
  }),
  fixes,
}

/**
 * Differs from the landline guide in its first step, the account lock, and in its PIN, which this
 * one requires and times.
 */
export const attMobile: Carrier = {
  // The PIN item stays last on purpose: a PIN lasts 4 days, or 14 for business, so one requested
  // before the other details are ready could run out. A PIN made on the 1st of the month would no
  // longer serve a personal transfer sent on the 8th.
  guide: (context) =>
    companyGuide('AT&T', context, {
      kind: `mobile ${numberWord(context)}`,
      switchVariant: { label: 'It’s a landline', to: 'landline' },
      keep,
      items: [
        {
          id: 'lock',
          title: 'Turn off Wireless Account Lock',
          body: 'While it’s on, AT&T refuses every transfer. You find it under Security in your AT&T account.',
          ...GOES.nowhere,
          link: pinHelp,
        },
        {
          id: 'account',
          title: 'Your account number',
          body: 'It’s on the bill under the page number or issue date, and in the online overview. It isn’t your phone number.',
          ...GOES.account,
          link: accountHelp,
          shots: ['att-2-bill-account-number'],
        },
        bill,
        {
          id: 'pin',
          title: 'Your Number Transfer PIN, last',
          body: 'Open Profile › Settings › Transfer phone number › Request new PIN, or dial *PORT from the phone. Only the primary account holder can. It expires after 4 days (14 for business), so get it when you’re ready to send.',
          ...GOES.pin,
          link: pinHelp,
          shots: ['att-1-transfer-pin'],
        },
      ],
    }),
  // Repeats the PIN lifetime from the checklist in shorter form. The 4 and 14 days are typed out
  // in the item, here and partly in the fix, so a change has to reach all three.
  hints: () => ({
    accountHint: 'On your AT&T bill, under the page number or issue date. It isn’t your phone number.',
    pinLabel: 'Number Transfer PIN',
    pinHint: 'From Profile › Settings › Transfer phone number. It lasts 4 days (14 for business).',
    addressHint: 'Only the primary account holder can authorize this.',
  }),
  fixes: {
    ...fixes,
    pin: {
      label: 'New transfer PIN',
      placeholder: '6 digits',
      // The argument is joined straight onto “4 days”, so it must bring its own leading space or
      // punctuation. An empty string gives “AT&T PINs last 4 days. Get a new one”.
      how: (madeOn) =>
        `AT&T PINs last 4 days${madeOn}. Get a new one: Profile › Settings › Transfer phone number › Request new PIN, or dial *PORT from the phone.`,
    },
  },
}
