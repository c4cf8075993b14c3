/*
 * Draws the Google Voice settings in the states a person passes through: the locked number, the
 * dialog with the fee, the unlocked number and the voicemail PIN. Settings supplies the tabs and
 * YourNumber the card with the number, so the pictures line up when someone steps from one to the
 * next. SVG paints in source order, so each ring comes after what it surrounds.
 */
import type { ReactNode } from 'react'

import { Bar, Card, Fact, Mark, Press, SAMPLE, Screen, Words } from './screenParts.tsx'

/**
 * The order sets the height of each tab: 'Voicemail' has index 3, so its text stands at 86 + 3 ×
 * 42 = 212.
 */
const TABS = ['Account', 'Messages', 'Calls', 'Voicemail']

/**
 * `tab` must match a name in TABS exactly, or no tab is highlighted. It is also the heading of the
 * page.
 */
const Settings = ({ tab, children }: { tab: string; children: ReactNode }) => (
  <Screen title="Google Voice">
    {TABS.map((name, index) => (
      <g key={name}>
        {name === tab && (
          <rect x={16} y={64 + index * 42} width={148} height={34} rx={7} fill="var(--kivo-tint-soft)" />
        )}
        <Words at={[30, 86 + index * 42]} bold={name === tab} tone={name === tab ? 'tint' : 'quiet'}>
          {name}
        </Words>
      </g>
    ))}
    <Words at={[196, 88]} size={20} bold>
      {tab}
    </Words>
    {children}
  </Screen>
)

/**
 * Two cards of grey bars that fill the page below the card that matters, which ends at 184.
 */
const OtherSettings = () => (
  <>
    <Card at={[196, 200, 420, 76]} />
    <Bar at={[216, 224, 130, 9]} />
    <Bar at={[216, 246, 220, 9]} />
    <Card at={[196, 292, 420, 76]} />
    <Bar at={[216, 316, 160, 9]} />
    <Bar at={[216, 338, 120, 9]} />
  </>
)

/**
 * Children are drawn on the number's card, so they need places between 108 and 184. Without
 * children the card shows the number alone.
 */
const YourNumber = ({ children }: { children?: ReactNode }) => (
  <Settings tab="Account">
    <Card at={[196, 108, 420, 76]} />
    <Fact at={[216, 138]} label="Your number">
      {SAMPLE.phone}
    </Fact>
    {children}
    <OtherSettings />
  </Settings>
)

/**
 * The ring lies 8 outside the button on each side: 506 − 8 = 498 and 90 + 16 = 106.
 */
export const SettingsAccount = () => (
  <YourNumber>
    <Press at={[506, 130, 90, 32]}>Unlock</Press>
    <Mark at={[498, 122, 106, 48]} />
  </YourNumber>
)

/**
 * The text ends at 596, where the Unlock button had its right edge, so it takes the button's
 * place.
 */
export const NumberUnlocked = () => (
  <YourNumber>
    <Words at={[596, 152]} bold tone="tint" anchor="end">
      Number unlocked
    </Words>
    <Mark at={[204, 116, 404, 60]} />
  </YourNumber>
)

/**
 * The order makes the layers: the page, a veil over it at 75 percent, then the dialog. With the
 * veil later, it would dim the dialog too.
 */
export const UnlockDialog = () => (
  <>
    <YourNumber />
    <rect width={640} height={400} fill="var(--kivo-page)" opacity={0.75} />
    <Card at={[110, 70, 420, 260]} round={12} />
    <Words at={[138, 114]} size={20} bold>
      Unlock your number?
    </Words>
    <Words at={[138, 146]} tone="quiet">
      {`Another carrier can then take over ${SAMPLE.phone}.`}
    </Words>
    <Words at={[150, 206]} size={16}>
      Fee
    </Words>
    <Words at={[490, 206]} size={16} bold anchor="end">
      $3.00
    </Words>
    <Mark at={[134, 178, 372, 44]} />
    <Press at={[292, 268, 88, 36]}>Cancel</Press>
    <Press at={[398, 268, 100, 36]} strong>
      Continue
    </Press>
    <Mark at={[390, 260, 116, 52]} />
  </>
)

/**
 * Has its card where the Account tab has the number, with the ring 8 inside the card's edge.
 */
export const VoicemailPin = () => (
  <Settings tab="Voicemail">
    <Card at={[196, 108, 420, 76]} />
    <Fact at={[216, 138]} label="Voicemail PIN">
      ••••
    </Fact>
    <Press at={[506, 130, 90, 32]}>Set PIN</Press>
    <Mark at={[204, 116, 404, 60]} />
    <OtherSettings />
  </Settings>
)
