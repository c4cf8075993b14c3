/*
 * Draws a phone bill with the four facts that prove a number ringed. One layout serves both the
 * AT&T statement and the general bill, which differ in the company's name and the issue line.
 */
import { Bar, Card, Fact, Mark, SAMPLE, Words } from './screenParts.tsx'

/**
 * Heights of the hinted charge rows, 24 apart. They also serve as React keys, so they must differ.
 */
const CHARGES = [306, 330, 354]

/**
 * The page runs from 20 to 440 and so past the 400 of the drawing area, which makes the bill look
 * cut off below. Without `issued`, the line at the top right is left out.
 */
function Bill({ company, issued }: { company: string; issued?: string }) {
  return (
    <>
      <rect width={640} height={400} fill="var(--kivo-field)" />
      <Card at={[40, 20, 560, 420]} round={4} />
      <Words at={[68, 62]} size={20} bold>
        {company}
      </Words>
      {issued && (
        <Words at={[364, 50]} size={12} tone="quiet">
          {issued}
        </Words>
      )}
      <Fact at={[364, 92]} label="Account number">
        {SAMPLE.account}
      </Fact>
      <Mark at={[352, 70, 228, 54]} />
      <Fact at={[68, 116]} label="Account holder">
        {SAMPLE.practice}
      </Fact>
      <Mark at={[56, 94, 270, 54]} />
      <Fact at={[68, 188]} label="Service address">
        120 Harbor St, Suite 4
      </Fact>
      <Words at={[68, 230]} size={16} bold>
        Austin, TX 78701
      </Words>
      <Mark at={[56, 166, 270, 76]} />
      <Fact at={[364, 188]} label="Main number">
        {SAMPLE.phone}
      </Fact>
      <Mark at={[352, 166, 228, 54]} />
      <path d="M68 276h504" stroke="var(--kivo-separator)" strokeWidth={1.5} />
      {CHARGES.map((y) => (
        <g key={y}>
          <Bar at={[68, y, 220, 9]} />
          <Bar at={[522, y, 50, 9]} />
        </g>
      ))}
    </>
  )
}

/**
 * The sheet number and date belong to the sample, like the account shown on it.
 */
export const AttBill = () => <Bill company="AT&T" issued="Page 1 of 4 · Issue date Oct 3, 2026" />
export const AnyBill = () => <Bill company="Your phone company" />
