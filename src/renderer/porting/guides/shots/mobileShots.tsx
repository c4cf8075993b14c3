/*
 * Draws where AT&T, Verizon and T-Mobile customers find the transfer PIN, one picture per company.
 * The AT&T and Verizon pictures use the shared Screen frame, while T-Mobile's is shaped like a
 * phone. Where a lock can hold the number back, its switch is drawn as off, which is the state the
 * person needs before the move.
 */
import { Bar, Card, Fact, Mark, Off, Press, SAMPLE, Screen, Words } from './screenParts.tsx'

/**
 * Two things are ringed because both matter: the button that requests the PIN, and the lock that
 * has to be off. The third card is just a hint that the page goes on.
 */
export const AttTransferPin = () => (
  <Screen title="AT&T account">
    <Words at={[40, 90]} size={20} bold>
      Settings
    </Words>
    <Card at={[40, 112, 560, 88]} />
    <Words at={[64, 150]} size={16} bold>
      Number Transfer PIN
    </Words>
    <Words at={[64, 174]} tone="quiet">
      For moving your number to another carrier
    </Words>
    <Press at={[420, 138, 156, 36]}>Request new PIN</Press>
    <Mark at={[410, 128, 176, 56]} />
    <Card at={[40, 216, 560, 88]} />
    <Words at={[64, 254]} size={16} bold>
      Wireless Account Lock
    </Words>
    <Words at={[64, 278]} tone="quiet">
      Off: your number can move
    </Words>
    <Off at={[536, 248]} />
    <Mark at={[48, 224, 544, 72]} />
    <Card at={[40, 320, 560, 60]} />
    <Bar at={[64, 345, 180, 9]} />
  </Screen>
)

/**
 * Reads from left to right as before and after. The arrow sits in the gap between the cards, from
 * 294 to 342, and the right card shows the PIN beside the account number, as both are asked for.
 */
export const VerizonTransferPin = () => (
  <Screen title="My Verizon">
    <Words at={[32, 90]} size={20} bold>
      Number Transfer PIN
    </Words>
    <Card at={[32, 116, 262, 224]} />
    <Bar at={[56, 146, 200, 9]} />
    <Bar at={[56, 168, 214, 9]} />
    <Bar at={[56, 190, 130, 9]} />
    <Press at={[56, 272, 214, 40]} strong>
      Generate PIN
    </Press>
    <Mark at={[46, 262, 234, 60]} />
    <path d="M306 228h22m-8-8 8 8-8 8" fill="none" stroke="var(--kivo-ink2)" strokeWidth={3} />
    <Card at={[342, 116, 266, 224]} />
    <Fact at={[366, 152]} label="Your Number Transfer PIN">
      4821 9037
    </Fact>
    <Mark at={[354, 130, 242, 56]} />
    <Fact at={[366, 228]} label="Account number">
      {SAMPLE.account}
    </Fact>
    <Mark at={[354, 206, 242, 56]} />
    <Words at={[366, 306]} tone="quiet">
      Expires in 7 days
    </Words>
  </Screen>
)

/**
 * Heights for the rows of the phone's list, 56 apart. Each separator is drawn 24 above its row, so
 * 196 puts a line at 172.
 */
const ROWS = [140, 196, 252, 308]

/**
 * The phone's outline runs down to 436, past the area's 400, so its lower end is cut off. Both
 * rings fit between two separators: the first spans 176 to 224, with lines at 172 and 228. Moving
 * a row means moving its ring and switch by hand, as those don't read ROWS.
 */
export const TMobileTransferPin = () => (
  <>
    <rect width={640} height={400} fill="var(--kivo-field)" />
    <Card at={[160, 16, 320, 420]} round={28} />
    <Words at={[184, 60]} size={13} tone="quiet">
      T-Life › Account
    </Words>
    <Words at={[184, 92]} size={19} bold>
      Permissions & controls
    </Words>
    {ROWS.map((y) => (
      <path key={y} d={`M184 ${y - 24}h272`} stroke="var(--kivo-separator)" strokeWidth={1.5} />
    ))}
    <Bar at={[184, 140, 150, 9]} />
    <Words at={[184, 206]} size={15} bold>
      Port Out Protection
    </Words>
    <Off at={[416, 189]} />
    <Mark at={[172, 176, 296, 48]} />
    <Words at={[184, 262]} size={15} bold>
      Transfer PIN
    </Words>
    <path d="m444 250 7 7-7 7" fill="none" stroke="var(--kivo-ink2)" strokeWidth={2.5} />
    <Mark at={[172, 232, 296, 48]} />
    <Bar at={[184, 308, 110, 9]} />
    <Bar at={[184, 360, 170, 9]} />
  </>
)
