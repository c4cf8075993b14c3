/*
 * Holds two Google Voice guides that share little but the company name: a work account is handled
 * by an admin in the Admin console, while a personal account is unlocked by its owner. Both go
 * through companyGuide and point at each other with switchVariant. In both, hints takes the phone
 * number and returns it as the account number and as the main number, so those fields can be
 * filled in without asking.
 */
import { companyGuide, GOES, helpLink, type Carrier } from '#renderer/porting/guides/guideParts.ts'

/**
 * Attached to the admin step and to the PIN step of the work guide.
 */
const workspaceHelp = helpLink('GV_WORKSPACE_URL', 'Google’s help page')

export const googleVoiceWork: Carrier = {
  // The admin step leads because the PIN and the address below it are read from a console that
  // ordinary users can't open. No item asks for an account number; the prefill in hints covers it.
  guide: (context) =>
    companyGuide('Google Voice', context, {
      kind: 'work account (Google Workspace)',
      switchVariant: { label: 'It’s a personal account', to: 'personal' },
      keep: 'Google says: don’t cancel Voice until your new provider tells you the move is complete.',
      items: [
        {
          id: 'admin',
          title: 'Ask your Google Workspace admin',
          body: 'The rest is in the Google Admin console, and only someone with the Google Voice Admin role can open it. The steps for personal accounts don’t apply.',
          ...GOES.nowhere,
          link: workspaceHelp,
        },
        {
          id: 'pin',
          title: 'The port-out PIN',
          body: 'In the Admin console, open Apps › Google Workspace › Google Voice › Number porting › Port-out info. Don’t change the PIN while the number moves, or the transfer can be rejected.',
          ...GOES.pin,
          link: workspaceHelp,
        },
        {
          id: 'address',
          title: 'The primary location',
          body: 'The address that the Admin console shows as Google Voice’s primary location. It can differ from your billing address.',
          ...GOES.serviceAddress,
        },
        {
          id: 'proof',
          title: 'Proof of the number',
          body: 'A screenshot of the Admin console that shows the number, or a recent Google Workspace invoice that shows it.',
          ...GOES.proof,
        },
      ],
    }),
  // Both prefills are the number exactly as passed in, with no reformatting. The note tells the
  // user why an account number they never typed is there.
  hints: (phone) => ({
    intro: 'We filled in your Google Voice number. Add the port-out PIN from the Admin console.',
    accountPrefill: phone,
    accountNote: 'Google doesn’t publish one for Workspace, so we use your Google Voice number.',
    pinLabel: 'Port-out PIN',
    pinHint: 'Admin console › Google Voice › Number porting › Port-out info.',
    btnPrefill: phone,
    addressHint: 'Use the primary location set for Google Voice in the Admin console.',
  }),
  fixes: {
    pin: {
      label: 'Port-out PIN',
      // Takes no argument, unlike the AT&T mobile fix: the advice is to keep the existing PIN
      // unchanged, so the day it was made doesn't matter.
      how: () =>
        'Use the PIN in the Admin console › Google Voice › Number porting › Port-out info, and don’t change it while the number moves.',
    },
    accountNumber: 'Ask your Google Workspace admin which account ID the carrier should use.',
    onFile: { address: 'Use the primary location set for Google Voice in the Admin console' },
  },
}

/**
 * There is no bill item, because Google Voice has no bill; a screenshot of the unlocked number
 * serves as proof.
 */
export const googleVoicePersonal: Carrier = {
  // The order matters: the screenshot has to show “Number unlocked”, so it can't be taken before
  // the unlock step. In that first step thumb names the second of its two shots, and shotLabel
  // gives the count as plain text, so “2 pictures” must be edited by hand when shots changes. The
  // last item asks for nothing and shows the number from the context as the account number.
  guide: (context) =>
    companyGuide('Google Voice', context, {
      kind: 'personal account',
      switchVariant: { label: 'It’s a work account', to: 'workspace' },
      keep: 'Don’t delete or lock the number while it moves. It usually takes a few business days.',
      items: [
        {
          id: 'unlock',
          title: 'Unlock your number',
          body: 'In Google Voice on a computer, open Settings › Account and choose Unlock. Google charges $3, or nothing if the number came to Google from a carrier.',
          ...GOES.nowhere,
          link: helpLink('GV_PORT_URL', 'Google’s help page'),
          shots: ['gv-1-settings-account', 'gv-2-unlock-dialog'],
          thumb: 'gv-2-unlock-dialog',
          shotLabel: '2 pictures',
        },
        {
          id: 'proof',
          title: 'Take a screenshot of it unlocked',
          body: 'Show Settings › Account with your number and “Number unlocked”. Google Voice has no bill, so this is your proof.',
          ...GOES.proof,
          shots: ['gv-3-number-unlocked'],
        },
        {
          id: 'pin',
          title: 'Your voicemail PIN',
          body: 'It’s under Settings › Voicemail › Voicemail PIN. If you never set one, set it now.',
          panel:
            'It’s under Settings › Voicemail › Voicemail PIN. If you never set one, set it now. Then type it here.',
          ...GOES.pin,
          link: helpLink('GV_PIN_URL', 'Google’s help page'),
          shots: ['gv-4-voicemail-pin'],
        },
        {
          id: 'account',
          title: 'That’s all',
          body: 'Google says your account number is your Google Voice number, so we fill it in for you.',
          field: 'account_number',
          goesIn: `Account number: ${context.phone}`,
        },
      ],
    }),
  // The user is left to add the voicemail PIN, as the account and main numbers are prefilled.
  // otherNumbersDefault is set to false here, while the work guide leaves it unset.
  hints: (phone) => ({
    intro: 'We filled in what Google tells carriers to use. Add your voicemail PIN.',
    accountPrefill: phone,
    accountNote: 'Google says: use your Google Voice number.',
    pinLabel: 'Voicemail PIN',
    pinHint: 'The PIN you use to listen to voicemail by phone.',
    btnPrefill: phone,
    otherNumbersDefault: false,
    addressHint: 'Use the address where the practice is.',
  }),
  fixes: {
    pin: {
      label: 'Voicemail PIN',
      // Points to where the PIN can be set as well as checked, since the owner may never have had
      // one.
      how: () => 'Use your voicemail PIN. Set or check it in Google Voice under Settings › Voicemail.',
    },
    accountNumber: 'Use your 10-digit Google Voice number.',
    proof: 'Upload the screenshot of Settings › Account showing your number and “Number unlocked”.',
  },
}
