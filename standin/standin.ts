/*
 * Starts one HTTP server that answers for the service's routes and hands back its address, its
 * parts and a way to stop it. A single world object holds the records, the clock and the way to
 * signal, and the features share their state through it. The order matters: the world comes first,
 * telephony and the routes are built on it, the server then listens and so fixes the origin, and
 * demos and seeding follow. With a file, the records are written to it once a second and again on
 * stopping.
 */
import { writeFileSync, renameSync } from 'node:fs'

import { accountRoutes } from './account/account.ts'
import { closingRoutes } from './account/closing.ts'
import { profileRoutes } from './account/profile.ts'
import { securityRoutes } from './account/security.ts'
import { flowRoutes } from './automations/flowRoutes.ts'
import { journeyRoutes } from './automations/journeys.ts'
import { emergencyReportRoutes } from './calls/emergencyReports.ts'
import { blockedCallRoutes } from './calls/history/blockedCalls.ts'
import { callHistoryRoutes } from './calls/history/callHistory.ts'
import { callIdentityRoutes } from './calls/identities.ts'
import { startTelephony } from './calls/switch/telephony.ts'
import { clientSettingRoutes } from './contacts/clientSettings.ts'
import { contactRoutes } from './contacts/people.ts'
import { textingConsentRoutes } from './contacts/textingConsent.ts'
import { demoPageRoutes } from './demo/demoPage.ts'
import { demosOf } from './demo/demos.ts'
import { seededDemos, seedWhenReady } from './demo/seedWhenReady.ts'
import { addressKeyRoutes } from './email/addressKeys.ts'
import { emailContentRoutes } from './email/emailContent.ts'
import { emailDomainRoutes } from './email/emailDomains.ts'
import { emailSenderRoutes } from './email/emailSenders.ts'
import { emailSetupRoutes } from './email/emailSetup.ts'
import { envelopeRoutes } from './envelopes.ts'
import { faxRoutes } from './fax/faxes.ts'
import { faxNumberRoutes } from './fax/faxNumbers.ts'
import { faxOfficeRoutes } from './fax/faxOffices.ts'
import { clientPageRoutes } from './forms/clientPage/clientPage.ts'
import { hostedFormRoutes } from './forms/hostedForms.ts'
import { intakePageRoutes } from './forms/intakePages.ts'
import { packetRoutes } from './forms/packets.ts'
import { sendRoutes } from './forms/sends.ts'
import { formsInboxRoutes } from './forms/submissions.ts'
import { formTemplateRoutes } from './forms/templates.ts'
import { formWebsiteRoutes } from './forms/websites.ts'
import { keyRoutes } from './keys.ts'
import { legalRoutes } from './legal.ts'
import { lineControlRoutes } from './lineControls.ts'
import { lineMemberRoutes } from './lineMembers.ts'
import { lineNumberRoutes } from './lineNumbers.ts'
import { lineRoutes } from './lines.ts'
import { lineSettingRoutes } from './lineSettings.ts'
import { messageRoutes } from './messages.ts'
import { broadcastRoutes } from './messages/broadcasts.ts'
import { groupTextRoutes } from './messages/groupTexts.ts'
import { secureChatRoutes } from './messages/secureChats.ts'
import { secureClientRoutes } from './messages/secureClient.ts'
import { designImportRoutes } from './newsletters/designImports.ts'
import { mailingListRoutes } from './newsletters/mailingLists.ts'
import { newsletterRoutes } from './newsletters/newsletterRoutes.ts'
import { pastOf } from './past/past.ts'
import { paymentRequestRoutes } from './payments/paymentRequests.ts'
import { paymentSettingRoutes } from './payments/paymentSettings.ts'
import { payoutRoutes } from './payments/payouts.ts'
import { stepUpRoutes } from './payments/stepUp.ts'
import { portOutRoutes } from './porting/portOutRoutes.ts'
import { transferRoutes } from './porting/transferRoutes.ts'
import { messagingSettingRoutes } from './practice/messagingSettings.ts'
import { practiceDetailRoutes } from './practice/practiceDetails.ts'
import { teamRoutes } from './practice/team.ts'
import { chatWidgetRoutes } from './receptionist/chatWidget.ts'
import { crisisRoutes } from './receptionist/crisis.ts'
import { lineReceptionistRoutes } from './receptionist/lineReceptionist.ts'
import { practiceKnowledgeRoutes } from './receptionist/practiceKnowledge.ts'
import { webChatRoutes } from './receptionist/webChats.ts'
import { createReleases } from './releases.ts'
import { createRouter } from './router.ts'
import { appointmentRoutes } from './schedule/appointments.ts'
import { bookingPageRoutes } from './schedule/bookingPages.ts'
import { calendarRoutes } from './schedule/calendars.ts'
import { waitlistRoutes } from './schedule/waitlist.ts'
import { createSignal } from './signal.ts'
import { signInRoutes } from './signIn.ts'
import { storageRoutes } from './storage.ts'
import { teamChatRoutes } from './teamChat.ts'
import { campaignRoutes } from './textingRegistration/campaigns.ts'
import { tollFreeRoutes } from './textingRegistration/tollFree.ts'
import { todayRoutes } from './today.ts'
import { demoRecords, readRecords, type World } from './world.ts'

/**
 * Without options the records live in memory and nothing is seeded. livedIn alone turns tidy off,
 * so both the demos and the past are seeded; livedIn with tidy gives the demos only, and tidy:
 * false by itself gives the past only.
 */
export interface StandinOptions {
  /** Fills the demo practice with records once its keys exist. */
  livedIn?: boolean
  /** Without what the years have left in it: lines that were given up, colleagues who left, contacts that share a phone. */
  tidy?: boolean
  /** Keeps the records between runs; without it they last as long as the process. */
  file?: string
  /**
   * Left out, it is 0, so take the address from the origin in the result and don't build it from
   * this number.
   */
  port?: number
  now?: () => number
  /** How far the service's clock is ahead of this computer's. */
  clockOffsetMs?: number
  /** Rounds every time down to a whole second, as some databases do. */
  wholeSeconds?: boolean
}

/** The whole service on one loopback address: API, broker, portal, password check and realtime socket. */
export async function startStandin({ livedIn, tidy = !livedIn, file, port = 0, ...clock }: StandinOptions = {}) {
  const { now: localNow = Date.now, clockOffsetMs = 0, wholeSeconds } = clock
  const step = wholeSeconds ? 1000 : 1
  // The offset is added before the rounding, so the result stays a whole second even with an odd
  // offset: 10,700 ms with an offset of 500 and wholeSeconds gives 11,200 / 1000, floored to 11,
  // so 11,000. Without wholeSeconds the step is 1 and just fractions of a millisecond go.
  const now = () => Math.floor((localNow() + clockOffsetMs) / step) * step
  const signal = createSignal()
  // Set once the server listens. The world gets a function and not the string, since the routes
  // are built earlier and would keep the unset value.
  let origin = ''
  // Demo records are the fallback both without a file and when readRecords yields nothing for it.
  const records = (file && readRecords(file)) || demoRecords()
  const world: World = {
    records,
    now,
    origin: () => origin,
    signal: (frame, to) => signal.send(frame, to),
    // The first caller of a name creates its state, and later callers get the same object. It sits
    // inside the records, so it is saved with them and must survive JSON: a Map or a Buffer would
    // not come back as one. The cast checks nothing, so two features under one name would share
    // one object of whichever shape came first.
    feature: <T>(name: string, first: () => T) => (records.features[name] ??= first()) as T,
  }
  // Has to be started before the router is made, because its routes join the list and its url goes
  // into the environment.
  const telephony = await startTelephony(world)
  const keys = keyRoutes(world)
  const releases = createReleases()
  // One line a feature.
  const router = createRouter(
    [
      signInRoutes(world),
      accountRoutes(world),
      profileRoutes(world),
      securityRoutes(world),
      closingRoutes(world),
      storageRoutes(world),
      legalRoutes(world),
      signal.routes(world),
      releases.routes,
      keys,
      todayRoutes(world, keys['GET /link-requests/pending']),
      // Before the lines: "available", "ports" and "tts-preview" are no line's id.
      lineNumberRoutes(world),
      transferRoutes(world),
      lineSettingRoutes(world),
      lineRoutes(world),
      lineReceptionistRoutes(world),
      crisisRoutes(world),
      practiceKnowledgeRoutes(world),
      chatWidgetRoutes(world),
      portOutRoutes(world),
      practiceDetailRoutes(world),
      teamRoutes(world),
      teamChatRoutes(world),
      lineMemberRoutes(world),
      lineControlRoutes(world),
      envelopeRoutes(world),
      callHistoryRoutes(world),
      blockedCallRoutes(world),
      broadcastRoutes(world),
      messageRoutes(world),
      secureChatRoutes(world),
      secureClientRoutes(world),
      webChatRoutes(world),
      groupTextRoutes(world),
      mailingListRoutes(world),
      newsletterRoutes(world),
      designImportRoutes(world),
      emailSetupRoutes(world),
      emailContentRoutes(world),
      emailDomainRoutes(world),
      emailSenderRoutes(world),
      addressKeyRoutes(world),
      faxRoutes(world),
      faxOfficeRoutes(world),
      faxNumberRoutes(world),
      formsInboxRoutes(world),
      flowRoutes(world),
      journeyRoutes(world),
      clientPageRoutes(world),
      hostedFormRoutes(world),
      formWebsiteRoutes(world),
      formTemplateRoutes(),
      packetRoutes(world),
      sendRoutes(world),
      intakePageRoutes(world),
      messagingSettingRoutes(world),
      callIdentityRoutes(world),
      telephony.routes,
      emergencyReportRoutes(world),
      campaignRoutes(world),
      tollFreeRoutes(world),
      calendarRoutes(world),
      appointmentRoutes(world),
      waitlistRoutes(world),
      bookingPageRoutes(world),
      contactRoutes(world),
      clientSettingRoutes(world),
      textingConsentRoutes(world),
      paymentSettingRoutes(world),
      paymentRequestRoutes(world),
      payoutRoutes(world),
      stepUpRoutes(world),
    ],
    world.now,
  )
  // Attached before listening, so that no early upgrade request finds the server without a
  // handler.
  signal.attach(router.server)
  origin = await router.listen(port)

  const service = { world, router, signal }
  // The demo page's routes can't stand in the list above: they need the demos, and the demos need
  // the router that the list creates.
  const demos = demosOf(service, telephony)
  router.add(demoPageRoutes(world, demos))
  const toSeed = [...(livedIn ? demos : []), ...(tidy ? [] : pastOf(service))]
  const stopSeeding = seedWhenReady(world, toSeed)

  const save = () => {
    if (!file) return
    // Written beside the file and then renamed over it, so that a process that dies in the middle
    // of writing leaves the previous records whole. Both calls are synchronous, so no request
    // changes the records halfway.
    writeFileSync(`${file}.new`, JSON.stringify(records))
    renameSync(`${file}.new`, file)
  }
  // A process that ends without stop() loses what changed since the last tick.
  const saving = file ? setInterval(save, 1000) : undefined

  return {
    origin,
    world,
    router,
    signal,
    telephony,
    offerReleases: releases.offer,
    /** Whether the practice has all the records that it was to begin with. */
    hasPast: () => toSeed.every(({ title }) => seededDemos(world).includes(title)),
    /** The run-time variables that send the application here. */
    environment: {
      KIVO_API_URL: origin,
      KIVO_BROKER_URL: origin,
      KIVO_SIGNAL_URL: `${origin.replace('http', 'ws')}/ws`,
      BUILD_KIVO_FORMS_URL: origin,
      BUILD_KIVO_UPDATES_URL: `${origin}/releases`,
      BUILD_KIVO_TEMPLATES_URL: `${origin}/form-templates`,
      KIVO_FIREBASE_API_KEY: 'standin',
      BUILD_KIVO_AUTH_URL: `${origin}/portal/`,
      BUILD_KIVO_RTC_SOCKET_URL: telephony.url,
      BUILD_KIVO_PASSWORD_CHECK_URL: origin,
    },
    // Seeding is told to stop and the timer is cleared before the last save, so that no timed save
    // follows it. The sockets are cut before the router closes, since a Node server waits for its
    // open connections, upgraded ones included. Without a file, clearInterval gets undefined and
    // save returns at once; both do nothing.
    stop: async () => {
      stopSeeding?.()
      clearInterval(saving)
      save()
      signal.drop()
      telephony.close()
      await router.close()
    },
  }
}
