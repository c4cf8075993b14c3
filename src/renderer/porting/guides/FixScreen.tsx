/*
 * Renders a list of correction cards from rows the parent has already worked out, and holds no
 * state of its own. Typed text goes up through onValue and comes back in values, while a jump to
 * another step goes up through onGo. The nothing message, the rows and the team note are tested
 * separately, so whichever of them the parent passes are shown together.
 */
import './fixScreen.css'
import { Input } from 'antd'

import { Field } from '#ui/Field.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { PasswordField } from '#ui/PasswordField.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import type { FixField } from './fixHelp.ts'
import type { FixRow, TeamNote } from './fixRows.ts'
import type { GuideStepKey } from './guideSteps.ts'
import { ShotThumb } from './shots/ShotThumb.tsx'

export interface FixScreenProps {
  /**
   * The order here is the order on screen. The index is part of each React key, so reordering rows
   * remounts their inputs.
   */
  rows: readonly FixRow[]
  /** There is nothing for the practice to do. */
  nothing: boolean
  team: TeamNote | null
  /** By field: rows with the same field share one value. */
  values: Partial<Record<string, string>>
  onValue: (field: FixField, text: string) => void
  onGo: (step: GuideStepKey) => void
  /**
   * Looked up by the same field name as values, so two rows that share a field also show the same
   * error.
   */
  errors: Partial<Record<string, string>>
}

/** What the old carrier wants changed, each with the way to change it. */
export function FixScreen({ rows, nothing, team, values, onValue, onGo, errors }: FixScreenProps) {
  return (
    <div className="kivo-fix-screen">
      {nothing && <p>Nothing to do. The transfer team is on it.</p>}
      {rows.map(({ correction, changed, help: { how, item, inline, goTo, reason } }, index) => (
        // A carrier can send the same code twice.
        <section key={`${correction.code} ${index}`} className="kivo-fix-screen__row" aria-label={correction.title}>
          <StatusDot tone={changed ? 'quiet' : 'attention'} />
          <div className="kivo-fix-screen__words">
            <h3>{correction.title}</h3>
            <p className="kivo-text-quiet">{changed ? 'Changed. Send the transfer again.' : `Needs you · ${reason}`}</p>
            <div className="kivo-fix-screen__advice">
              <div>
                <p className="kivo-text-quiet">How to fix it</p>
                <p>{how}</p>
              </div>
              {item && <ShotThumb item={item} />}
            </div>
            {inline && (
              <Field label={inline.label} error={errors[inline.field]} announce>
                {(control) => {
                  // The control props from Field are spread first, so the value and onChange set
                  // here win over the same keys in it. A missing value becomes an empty string,
                  // which keeps the input controlled from the first render.
                  const input = {
                    ...control,
                    autoComplete: 'off',
                    placeholder: inline.placeholder,
                    value: values[inline.field] ?? '',
                    onChange: ({ target }: { target: { value: string } }) => onValue(inline.field, target.value),
                  }
                  // Both inputs take the same props; the pin field alone gets the password
                  // variant.
                  return inline.field === 'pin' ? <PasswordField {...input} /> : <Input {...input} />
                }}
              </Field>
            )}
            {goTo && <LinkButton onClick={() => onGo(goTo.step)}>{goTo.label}</LinkButton>}
          </div>
        </section>
      ))}
      {team && (
        <p className="kivo-fix-screen__team">
          <strong>Transfer team</strong>
          {team.when && `, ${team.when}`}: {team.body}
        </p>
      )}
    </div>
  )
}
