/*
 * Supplies the advice for leaving Verizon, split in two because landlines and mobile lines need
 * different things. The landline guide centres on a phone call, with a script to read out, while
 * the mobile one walks through settings and a PIN that expires. `carrierOf` picks between them by
 * variant, and each guide's `switchVariant` offers the way to the other. Both share the advice on
 * who may sign.
 */
import {
  anyBill,
  billItem,
  callScript,
  companyGuide,
  GENERIC_BILL,
  GOES,
  helpLink,
  numberWord,
  type Carrier,
  type CarrierFixes,
} from '#renderer/porting/guides/guideParts.ts'

const help = helpLink('VZ_URL', 'Verizon’s help page')

/**
 * Holds for both kinds of line. The landline uses it as it is, so a rejected PIN there gets the
 * service's advice and the plain label "PIN"; the mobile carrier spreads it and adds its own
 * `pin`.
 */
const fixes: CarrierFixes = {
  signer:
    'Only the primary account holder can do this. Put their name as the authorized person; they sign the letter again.',
}

export const verizonLandline: Carrier = {
  // `companyGuide` passes `honest`, `script` and `switchVariant` through unchanged. The script
  // takes the number and the word for fax or phone from `context`, so it has to be built per call.
  guide: (context) =>
    companyGuide('Verizon', context, {
      kind: 'Fios, home or business line',
      honest: 'Verizon doesn’t publish these for Fios or landlines. Call them and ask for these three things:',
      script: callScript(context),
      switchVariant: { label: 'It’s a mobile number', to: 'mobile' },
      keep: 'Don’t disconnect the Verizon line until the number has moved.',
      items: [
        {
          id: 'account',
          title: 'Your account number',
          body: 'It’s on your Verizon bill too.',
          ...GOES.account,
          ...GENERIC_BILL,
        },
        { id: 'pin', title: 'Any port-out PIN', body: 'Only if they give you one.', ...GOES.pin },
        {
          id: 'address',
          title: 'The service address they have on file',
          body: 'It’s where the line is installed, which can differ from your billing address.',
          ...GOES.serviceAddress,
        },
        anyBill('Verizon'),
      ],
    }),
  // With no `pinLabel`, the default "Account PIN or passcode" stays, but this `pinHint` replaces
  // the default one even when the PIN is required.
  hints: () => ({
    accountHint: 'Ask Verizon, or look at your bill.',
    pinHint: 'Only if Verizon gave you one.',
  }),
  fixes,
}

export const verizonMobile: Carrier = {
  // The lock item spreads `GOES.nowhere`, whose `field` is null, so a lookup by form field passes
  // over it and it shows only as a checklist step.
  guide: (context) =>
    companyGuide('Verizon', context, {
      kind: `mobile ${numberWord(context)}`,
      switchVariant: { label: 'It’s Fios or a landline', to: 'landline' },
      keep: 'Don’t disconnect your Verizon line until the number has moved.',
      items: [
        {
          id: 'lock',
          title: 'Turn off Number Lock',
          body: 'While it’s on, Verizon refuses the transfer. Dial *611, or open Security in My Verizon.',
          ...GOES.nowhere,
          link: help,
        },
        {
          id: 'account',
          title: 'Your account number',
          body: 'It’s on your bill and in My Verizon. It isn’t your phone number.',
          ...GOES.account,
          link: help,
        },
        billItem('Download last month’s bill as a PDF from My Verizon. It must be from the last 30 days.'),
        {
          id: 'pin',
          title: 'Your Number Transfer PIN, last',
          body: 'In My Verizon, open Create Your Number Transfer PIN › Generate PIN, or dial #PORT. Only the account owner or a manager can. It expires after 7 days. Verizon Business has one PIN for each line, in My Business Wireless.',
          ...GOES.pin,
          link: help,
          shots: ['vz-1-transfer-pin'],
        },
      ],
    }),
  hints: () => ({
    accountHint: 'On your Verizon bill or in My Verizon.',
    pinLabel: 'Number Transfer PIN',
    pinHint: 'From My Verizon › Number Transfer PIN, or #PORT. It lasts 7 days.',
  }),
  fixes: {
    ...fixes,
    pin: {
      label: 'New transfer PIN',
      placeholder: '8 digits',
      // `madeOn` brings its own comma or is empty, so nothing may stand between it and "days". A
      // PIN saved on Oct 20 gives "last 7 days, and yours was made on Oct 20."; an unknown date
      // gives "last 7 days."
      how: (madeOn) =>
        `Verizon PINs last 7 days${madeOn}. Get a new one: My Verizon › Number Transfer PIN › Generate PIN, or dial #PORT from the phone.`,
    },
  },
}
