/*
 * Collects what the carrier needs to recognize the account: its name, account number, PIN, main
 * number and whether other numbers stay behind. Values come from the flow's forms, and each change
 * goes back through edit, so this step keeps no state of its own. The carrier's hints, where there
 * are some, replace the general labels and help texts. Two fields depend on the case: a passcode
 * when the hints describe one, and a new main number when needsNewBtn asks for it.
 */
import { Input } from 'antd'
import { useId } from 'react'

import { COMMON_CARRIERS } from '#renderer/porting/portStages.ts'
import { Field } from '#ui/Field.tsx'
import { PasswordField } from '#ui/PasswordField.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import { hintsOf } from './flowView.ts'
import { HowToField } from './HowToField.tsx'
import { needsNewBtn, type AccountForm } from './portForms.ts'
import type { KeepNumberState } from './useKeepNumber.ts'

export function AccountStep({ keep, compact }: { keep: KeepNumberState; compact: boolean }) {
  const { flow, edit } = keep
  // Errors are keyed by form field. The passcode field is the exception: it shows none, so a
  // refusal about it would not appear beside it.
  const { port, forms, errors } = flow
  const { account } = forms
  const hints = hintsOf(flow)
  // Ties the input's list attribute to its datalist. A generated id avoids a clash should the step
  // be on the page twice. The list merely suggests carriers, and other names can be typed.
  const carriers = useId()
  // The stored details below come from the port, so nothing can be drawn before there is one. The
  // return has to stay below useId, as hooks must run in the same order on each render.
  if (!port) return null
  // The details tell whether a number or PIN is stored, not what it is, so a stored value appears
  // as a placeholder while the input shows the form's own text. With last4 "4821" the placeholder
  // reads "On file, ending 4821"; without last4 it is "On file".
  const { account_number_set: hasNumber, account_number_last4: last4, pin_set: hasPin } = port.details
  // Hands edit a whole account built from the current one, so the fields that aren't named keep
  // their values. The passcode lies beside the account in the forms and therefore calls edit
  // directly.
  const change = (fields: Partial<AccountForm>) => edit({ account: { ...account, ...fields } })
  // Decides the PIN's wording where the hints give none. A wireless number, or a guide that
  // requires a PIN, gets "Transfer PIN"; otherwise the label adds "(optional)". This changes the
  // words alone and checks nothing.
  const isMobile = port.wireless || hints?.pinRequired
  // otherNumbersStay has three states. Null means unanswered and selects neither card, so the user
  // has to choose; treating null as false would show "No" as if it had been picked.
  return (
    <>
      <Field label="Company you pay for this number" error={errors.carrierName} announce>
        {(control) => (
          <>
            <Input
              {...control}
              list={carriers}
              value={account.carrierName}
              onChange={({ target }) => change({ carrierName: target.value })}
            />
            <datalist id={carriers}>
              {COMMON_CARRIERS.map((name) => (
                <option key={name} value={name} />
              ))}
            </datalist>
          </>
        )}
      </Field>
      <HowToField
        keep={keep}
        compact={compact}
        about="account_number"
        label="Account number"
        hint={hints?.accountNote ?? hints?.accountHint ?? 'On your bill. It isn’t your phone number.'}
        error={errors.accountNumber}
      >
        {(control) => (
          <Input
            {...control}
            autoComplete="off"
            placeholder={hasNumber ? `On file${last4 ? `, ending ${last4}` : ''}` : ''}
            value={account.accountNumber}
            onChange={({ target }) => change({ accountNumber: target.value })}
          />
        )}
      </HowToField>
      <HowToField
        keep={keep}
        compact={compact}
        about="pin"
        label={hints?.pinLabel ?? `Transfer PIN${isMobile ? '' : ' (optional)'}`}
        hint={hints?.pinHint ?? (isMobile ? 'Your carrier gives you one.' : 'Only if your carrier set one up.')}
        error={errors.pin}
      >
        {(control) => (
          <PasswordField
            {...control}
            autoComplete="off"
            placeholder={hasPin ? 'On file' : ''}
            value={account.pin}
            onChange={({ target }) => change({ pin: target.value })}
          />
        )}
      </HowToField>
      {hints?.passcode && (
        <Field label={hints.passcode.label} hint={hints.passcode.hint}>
          {(control) => (
            <PasswordField
              {...control}
              autoComplete="off"
              value={forms.passcode}
              onChange={({ target }) => edit({ passcode: target.value })}
            />
          )}
        </Field>
      )}
      <HowToField
        keep={keep}
        compact={compact}
        about="btn"
        label="Main number on the account"
        hint="Also called the billing telephone number. Often it’s the number you’re moving."
        error={errors.btn}
      >
        {(control) => <PhoneField {...control} value={account.btn} onChange={(btn) => change({ btn })} />}
      </HowToField>
      <Field label="Do other numbers on this account stay with your carrier?" error={errors.otherNumbersStay} announce>
        {() => (
          <RadioCardGroup
            aria-label="Do other numbers on this account stay with your carrier?"
            value={account.otherNumbersStay === null ? null : account.otherNumbersStay ? 'yes' : 'no'}
            onChange={(answer) => change({ otherNumbersStay: answer === 'yes' })}
            options={[
              { value: 'no', label: 'No, this is the only one, or all of them move' },
              { value: 'yes', label: 'Yes, others stay' },
            ]}
          />
        )}
      </Field>
      {needsNewBtn(account, port.phone_number) && (
        <Field
          label="New main number for the account"
          hint="The main number moves, so one of those that stay takes its place."
          error={errors.newBtn}
          announce
        >
          {(control) => <PhoneField {...control} value={account.newBtn} onChange={(newBtn) => change({ newBtn })} />}
        </Field>
      )}
    </>
  )
}
