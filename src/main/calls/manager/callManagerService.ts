/*
 * Builds the call manager, the call card, the card's actions and the shortcuts once, and connects
 * them to the database, the session, the settings and the desktop shell. The manager's state
 * changes go out to the card, the shortcuts, the pages and the history. A press on the card or a
 * shortcut comes back through `callActions`, which works on the same manager and card. These
 * objects refer to each other in a circle, so some references must wait inside functions until the
 * module has loaded.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { createCallActions } from '#main/calls/card/callActionsCore.ts'
import { createCallShortcuts } from '#main/calls/card/callShortcutsCore.ts'
import { createCallWindow } from '#main/calls/card/callWindowCore.ts'
import { createCardSurface } from '#main/calls/card/cardSurface.ts'
import { emergencyPolicy, emergencyReport } from '#main/calls/emergency/emergencyService.ts'
import { callNotices, callsStore } from '#main/calls/feed/callFeedService.ts'
import { callHistoryService } from '#main/calls/history/callHistoryService.ts'
import { callIdentity, credentialsFor, fetchSipCredentials } from '#main/calls/identity/callIdentityService.ts'
import { shouldRingOnDevice } from '#main/calls/ringRoutingService.ts'
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { quietly } from '#main/core/async/quietly.ts'
import { getDb } from '#main/core/database/db.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import { showMainWindow } from '#main/core/desktop/mainWindow.ts'
import { isProductionEnvironment } from '#main/core/kivoConfig.ts'
import { contactNameFor, getActiveSession, isLocked, keysAreOpen } from '#main/core/lateBound.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { runtime } from '#main/core/runtime.ts'
import { practicePlace } from '#main/core/session/practicePlace.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { computerPrefs } from '#main/core/settings/computerPrefs.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { idleLockService } from '#main/signIn/lockService.ts'
import { isRunning } from '#shared/calls/calls.ts'
import { parseScreeningColumn } from '#shared/calls/callScreening.ts'
import { eitherName } from '#shared/clients/phoneOwners.ts'
import { lineLabel } from '#shared/values/placeText.ts'

import { createCallManager } from './callManagerCore.ts'
import { isKnownNumber } from './callRules.ts'

const { info, warn } = logger
const lines = createLinesStore(getDb)
/**
 * May give nothing, so each user brings its own fallback: an empty object for the label, an empty
 * string for the number.
 */
const storedLine = (lineId: string) => quietly(() => lines.get(lineId))
const lineNameFor = (lineId: string) => lineLabel(storedLine(lineId) ?? {})
/**
 * Calls are private unless somebody has proven who they are. After a forgotten password that is enough to call clients,
 * while what is stored of them waits for its keys.
 */
const locked = () => quietly(() => !keysAreOpen.run() || idleLockService.isLocked()) ?? true
/**
 * Asks about stored data, where `locked` asks about the person. When `locked` is false and this is
 * true, a call can be shown but its contact name isn't looked up. No answer counts as shut.
 */
const isStoredShut = () => quietly(isLocked.run) ?? true

/**
 * `callActions` and `callShortcuts` are constants declared further down. The callbacks may name
 * them because they run later; reading either while this module loads would throw.
 */
const callWindowManager = createCallWindow((events) =>
  createCardSurface({
    ...events,
    shell: () => runtime().shell,
    bridge: () => readFileSync(join(runtime().resources, 'bridge/callWindow.js'), 'utf8'),
    onAction: (action, argument): void => void callActions.runCallAction(action, argument),
    onFocus: (focused): void => callShortcuts.focusChanged(focused),
    warn,
  }),
)

export const callManager = createCallManager({
  card: callWindowManager,
  // Runs on every state change and also once a second after an answer, for the duration, so
  // `setOnCall` gets the same value many times in a row. The call is null once an ended one is
  // cleared.
  broadcastCallState: (call) => {
    callShortcuts.setOnCall(isRunning(call))
    push.toAll('CALL_STATE_EVENT', call)
  },
  // The line's own number is the sender of an outbound call and the receiver of an inbound one. An
  // inbound call from an unknown number is stored with an empty `from_number`, not the
  // placeholder. With a start of 10,000 and a clock offset of 500, `created_at` is 10,500. The
  // manager catches and logs what this throws.
  persistCallToHistory: (
    { id, lineId, direction, remoteNumber, lineNumber, duration, startedAt, serverCallId },
    outcome,
  ) =>
    callHistoryService.saveLocalCall({
      id,
      line_id: lineId,
      direction,
      from_number: direction === 'outbound' ? lineNumber : isKnownNumber(remoteNumber) ? remoteNumber : '',
      to_number: direction === 'inbound' ? lineNumber : remoteNumber,
      duration_s: duration,
      outcome,
      // The row is matched with the service's own by its time.
      created_at: startedAt + serviceClock.offsetMs(),
      server_call_id: serverCallId ?? null,
    }),
  // Runs for an "answered" event on a line whichever device answered, so there may be no row to
  // take back.
  answeredElsewhere: (lineId, serverCallId) =>
    void quietly(() => callHistoryService.answeredElsewhere(lineId, serverCallId)),
  // Nobody waits for the notice, so a rejection is logged here. A missing server id and an unknown
  // number are both passed as an empty string.
  tellOfSecondCaller: ({ lineId, fromNumber, serverCallId = '' }) =>
    void callNotices
      .secondCaller(serverCallId, lineId, isKnownNumber(fromNumber) ? fromNumber : '')
      .catch(warnOf(warn, 'call_notice_failed')),
  // Not guarded here, because the incoming side wraps this lookup in `quietly` itself. It doesn't
  // do so for `storedTalks`, hence the guard and the empty list below.
  storedScreening: (serverCallId) => parseScreeningColumn(callsStore.get(serverCallId)?.screening ?? null),
  storedTalks: (lineId, since) => quietly(() => callsStore.talksOn(lineId, since)) ?? [],
  // Gives null when the data is shut, when there is no practice, or when the name is empty. The
  // call may change or the screen lock during the awaits, so the manager checks both again before
  // it shows the name.
  contactName: async (number) => {
    if (isStoredShut()) return null
    const practiceId = (await getActiveSession.run())?.practiceId
    return eitherName(practiceId ? await contactNameFor.run(practiceId, number) : null) || null
  },
  placeOf: (lineId) => ({ practice: practicePlace.practiceName(), line: lineNameFor(lineId) }),
  showsAs: practicePlace.showsAs,
  cachedLineNumber: (lineId) => storedLine(lineId)?.telnyx_number ?? '',
  // Must stay a wrapper: `callActions` is built from this manager and doesn't exist yet when this
  // object is made.
  aiCanTake: (lineId): Promise<boolean> => callActions.aiCanTake(lineId),
  ringsByIdentity: callIdentity.ringsByIdentity,
  shouldRing: shouldRingOnDevice,
  fetchSipCredentials,
  credentialsFor,
  emergencyCalls: emergencyPolicy.forLine,
  reportEmergencyDial: (dial) => void emergencyReport.dialled(dial),
  production: isProductionEnvironment,
  locked,
  epochGuard: sessionEpoch.guard,
  now: () => runtime().now(),
  info,
  warn,
})

export const callActions = createCallActions({
  manager: callManager,
  card: callWindowManager,
  push,
  request: signedInRequest,
  openMainWindow: showMainWindow,
  locked,
  info,
  warn,
})

/**
 * Comes last because it takes `getActiveCall` and `runCallAction` directly from the two objects
 * above.
 */
export const callShortcuts = createCallShortcuts({
  // Read from the settings at each call, so a changed shortcut isn't hidden by a value kept from
  // startup.
  shortcuts: () => computerPrefs.get().shortcuts,
  register: (keys, pressed) => runtime().shell.shortcut(keys, pressed),
  // True when one of the shell's windows has the focus, and false when there are no windows.
  appIsFocused: () =>
    runtime()
      .shell.windows()
      .some((window) => window.focused),
  activeCall: callManager.getActiveCall,
  runCallAction: callActions.runCallAction,
  warn,
})
