/*
 * Leads a person through setting up an authenticator app in three numbered steps and a closing
 * screen. The reducer holds the step, the QR data, the error and the loading flag; the actions
 * call the service and dispatch to it, and renderStep draws whichever step results. Only the typed
 * code and whether the key is shown are kept here. onComplete runs when the person presses the
 * button on the last screen, not as soon as the code is verified.
 */
import { useEffect, useEffectEvent, useReducer, useState } from 'react'

import {
  AUTHENTICATOR_APPS,
  createGateActions,
  ephiGateReducer,
  INITIAL_GATE_STATE,
  MFA_ENROLLMENT_COPY as COPY,
  type MfaService,
} from './ephiGate.ts'
import type { ScreenKit } from './gateScreenKit.tsx'

/**
 * The closing screen has no number, which hides the progress line.
 */
const STEP_NUMBER = { get_app: 1, scan_qr: 2, enter_code: 3, success: null }
const CODE_LENGTH = 6

export interface EphiGateOverlayProps {
  ui: ScreenKit
  mfaService: MfaService
  onComplete: () => void
}

export function EphiGateOverlay({ ui, mfaService, onComplete }: EphiGateOverlayProps) {
  const [state, dispatch] = useReducer(ephiGateReducer, { ...INITIAL_GATE_STATE, visible: true })
  // Created once, so every render uses the same actions, bound to the service given at first.
  const [actions] = useState(() => createGateActions(mfaService, dispatch))
  const [code, setCode] = useState('')
  const [showsKey, setShowsKey] = useState(false)
  const { step, qrData, error, loading } = state
  // Blanks don't count as digits: "12 456" has six characters but only five digits, so it can't be
  // sent.
  const digits = code.replace(/\s/g, '')

  // The scan step can be reached without QR data, which is then requested. Data that is already
  // there is kept, so returning to the step doesn't ask for another key.
  const fetchOnArrival = useEffectEvent(() => {
    if (!qrData) void actions.startScan()
  })
  // Depends on the step alone. A failed request therefore isn't repeated by itself but waits for
  // "Try again".
  useEffect(() => {
    if (step === 'scan_qr') fetchOnArrival()
  }, [step])

  // Both the filled code field and the button end up here. The loading check keeps the second of
  // them from sending the code again while the first is under way.
  function verify() {
    if (digits.length === CODE_LENGTH && !loading) void actions.verify(digits)
  }

  function renderStep() {
    switch (step) {
      case 'get_app':
        return (
          <>
            <ui.Title align="center">{COPY.step1.title}</ui.Title>
            {AUTHENTICATOR_APPS.map((app) => (
              <ui.Text key={app} strong align="center">
                {app}
              </ui.Text>
            ))}
            <ui.Spacer />
            {error && <ui.Alert type="error" message={error} />}
            <ui.Spacer />
            <ui.Button block onClick={actions.skipToScan}>
              {COPY.step1.secondaryAction}
            </ui.Button>
            <ui.Spacer size={8} />
            <ui.Button primary block loading={loading} onClick={() => void actions.startScan()}>
              {COPY.step1.primaryAction}
            </ui.Button>
          </>
        )
      // Until the QR data arrives, this shows either the loading text or the error with a retry,
      // and the button to the next step stays disabled. The key for manual entry is split into
      // groups of four for easier typing: ABCDEFGHIJ becomes ABCD EFGH IJ.
      case 'scan_qr':
        return (
          <>
            <ui.Title align="center">{COPY.step2.title}</ui.Title>
            {qrData && <ui.QRCode value={qrData.qrCodeUrl} />}
            {!qrData && !error && <ui.Text align="center">Loading...</ui.Text>}
            {error && (
              <>
                <ui.Alert type="error" message={error} />
                <ui.Spacer size={8} />
                <ui.Button block loading={loading} onClick={() => void actions.startScan()}>
                  Try again
                </ui.Button>
              </>
            )}
            <ui.Spacer />
            <ui.Button size="small" onClick={() => setShowsKey(!showsKey)}>
              {COPY.step2.manualEntry}
            </ui.Button>
            {showsKey && qrData && (
              <ui.Text size="small" secondary>
                {qrData.secretKey.match(/.{1,4}/g)?.join(' ')}
              </ui.Text>
            )}
            <ui.Spacer />
            <ui.Button primary block disabled={!qrData} onClick={actions.moveToEnterCode}>
              {COPY.step2.primaryAction}
            </ui.Button>
          </>
        )
      case 'enter_code':
        return (
          <>
            <ui.Title align="center">{COPY.step3.title}</ui.Title>
            <ui.CodeInput value={code} onChange={setCode} onComplete={verify} disabled={loading} />
            <ui.Spacer />
            {error && <ui.Alert type="error" message={error} />}
            <ui.Spacer />
            <ui.Button
              primary
              block
              size="large"
              loading={loading}
              disabled={digits.length !== CODE_LENGTH}
              onClick={verify}
            >
              {COPY.step3.primaryAction}
            </ui.Button>
          </>
        )
      case 'success':
        return (
          <>
            <ui.Icon name="check" size={48} color="tint" />
            <ui.Title align="center">{COPY.success.title}</ui.Title>
            <ui.Text align="center">{COPY.success.subtitle}</ui.Text>
            <ui.Spacer size={24} />
            <ui.Button
              primary
              block
              size="large"
              onClick={() => {
                // The gate's own state is finished before the parent is told, as the parent may
                // remove this overlay in response.
                actions.finish()
                onComplete()
              }}
            >
              {COPY.success.primaryAction}
            </ui.Button>
          </>
        )
    }
  }

  // The dots follow from the number: step 2 gives two filled ones and one empty.
  const number = STEP_NUMBER[step]
  return (
    <ui.ScreenLayout>
      <ui.Card>
        {number && (
          <ui.Text size="small" secondary align="center">
            {'●'.repeat(number) + '○'.repeat(3 - number)} Step {number} of 3
          </ui.Text>
        )}
        {renderStep()}
      </ui.Card>
    </ui.ScreenLayout>
  )
}
