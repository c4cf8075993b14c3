import { CARRIER_HELP_URLS, type CarrierHelpPage } from '#shared/calls/carrierHelp.ts'

/** What differs between builds. The main process and the screens resolve it by the same rules. */
export interface KivoConfig {
  /** The service's own domain, where all that a build doesn't place elsewhere is found. */
  domain: string
  environment: KivoEnvironment
  appName: string
  apiUrl: string
  brokerUrl: string
  signalUrl: string
  authPortalUrl: string
  passwordResetUrl: string
  /** The shared domain that practices send e-mail from before they bring their own. */
  emailDomain: string
  formsUrl: string
  /** The web API key of the password check; empty means that passwords can't be checked. */
  firebaseApiKey: string
  passwordCheckUrl: string
  updatesUrl: string
  /** Signs releases: Ed25519, as base64 of its SPKI form. Without it, Kivo doesn't update itself. */
  updateKey: string
  templatesUrl: string
  /** Under which computers register; the line-only build is "kivo_line". */
  appId: string
  practiceScope: boolean
  /** Only the screens' prompts for a 911 location; emergency calls never depend on it. */
  emergencyCalling: boolean
  /** The schedule's time-ordered layout; without it, the classic grid. */
  scheduleSpine: boolean
  /** Packets open on a page of their own; without it, beside their list. */
  packetBuilderSpine: boolean
  /** The form builder's layout with a rail of places; without it, three panels side by side. */
  formBuilderSpine: boolean
  cspMode: 'enforce' | 'report-only'

  supportEmail: string
  helpUrl: string
  siteUrl: string
  e911AdvisoryUrl: string
  /** The printable label for computers and phones that call 911 through Kivo. */
  e911LabelUrl: string
  /** Public files of practices: logos, portraits, pictures in chats. */
  storageUrl: string
  /** The pictures of the e-mail library. */
  picturesUrl: string
  /** The stock pictures of website chats: "avatar-1.png" to "avatar-9.png". */
  chatAvatarsUrl: string
  /** Hold music, as MP3 files. */
  tunesUrl: string
  /** Where calls get their sound from: the telephony provider's WebRTC socket. */
  rtcSocketUrl: string
  /** The payment processor's domain, where practices set up their payout account. */
  processorDomain: string
  processorDashboardUrl: string
  /** Ends the ids of appointments in calendar files. */
  icsUidDomain: string
  carrierHelpUrls: Record<CarrierHelpPage, string>
}

export type KivoEnvironment = 'production' | 'staging'

/** Named values, fixed when the application is built. */
export type BuildSettings = Readonly<Record<string, string | undefined>>

const SETTING = /^BUILD_KIVO_/

/** Of an environment, only what is a build setting. */
export function buildSettingsIn(environment: BuildSettings): BuildSettings {
  return Object.fromEntries(Object.entries(environment).filter(([name]) => SETTING.test(name)))
}

export function resolveKivoConfig(settings: BuildSettings): KivoConfig {
  const setting = (name: string, otherwise: string) => settings[`BUILD_KIVO_${name}`]?.trim() || otherwise

  const domain = setting('DOMAIN', 'kivo.example')
  const authPortalUrl = setting('AUTH_URL', `https://sign-in.${domain}/`)
  const storageUrl = setting('STORAGE_URL', `https://storage.${domain}`)
  const processorDomain = setting('PROCESSOR_DOMAIN', 'stripe.com')
  const siteUrl = setting('SITE_URL', `https://${domain}`)
  const appId = setting('APP_ID', 'kivo')

  return {
    domain,
    environment: settings.BUILD_KIVO_ENV === 'staging' ? 'staging' : 'production',
    appName: setting('APP_NAME', 'Kivo'),
    apiUrl: setting('API_URL', `https://api.${domain}`),
    brokerUrl: setting('BROKER_URL', `https://broker.${domain}`),
    signalUrl: setting('SIGNAL_URL', `wss://signal.${domain}/ws`),
    authPortalUrl,
    passwordResetUrl: `${authPortalUrl.replace(/\/?$/, '/')}setup/forgot`,
    emailDomain: setting('EMAIL_DOMAIN', `mail.${domain}`),
    formsUrl: setting('FORMS_URL', `https://forms.${domain}`),
    firebaseApiKey: setting('FIREBASE_API_KEY', ''),
    passwordCheckUrl: setting('PASSWORD_CHECK_URL', 'https://identitytoolkit.googleapis.com'),
    updatesUrl: setting('UPDATES_URL', `${storageUrl}/kivo-updates`),
    updateKey: setting('UPDATE_KEY', ''),
    templatesUrl: setting('TEMPLATES_URL', `${storageUrl}/kivo-form-templates`),
    appId,
    practiceScope: appId === 'kivo',
    emergencyCalling: settings.BUILD_KIVO_EMERGENCY_CALLING !== '0',
    scheduleSpine: settings.BUILD_KIVO_SCHEDULE_SPINE !== '0',
    packetBuilderSpine: settings.BUILD_KIVO_PACKET_BUILDER_SPINE !== '0',
    formBuilderSpine: settings.BUILD_KIVO_FORM_BUILDER_SPINE !== '0',
    cspMode: setting('CSP_MODE', '') === 'report-only' ? 'report-only' : 'enforce',

    supportEmail: setting('SUPPORT_EMAIL', `support@${domain}`),
    helpUrl: setting('HELP_URL', `https://help.${domain}`),
    siteUrl,
    e911AdvisoryUrl: setting('E911_ADVISORY_URL', `${siteUrl}/legal/e911`),
    e911LabelUrl: setting('E911_LABEL_URL', `${siteUrl}/legal/e911-label`),
    storageUrl,
    picturesUrl: setting('PICTURES_URL', storageUrl),
    chatAvatarsUrl: setting('CHAT_AVATARS_URL', `${storageUrl}/kivo-chat-avatars`),
    tunesUrl: setting('TUNES_URL', `${storageUrl}/kivo-hold-music`),
    rtcSocketUrl: setting('RTC_SOCKET_URL', `wss://rtc.${domain}`),
    processorDomain,
    processorDashboardUrl: setting('PROCESSOR_DASHBOARD_URL', `https://dashboard.${processorDomain}`),
    icsUidDomain: setting('ICS_UID_DOMAIN', domain),
    carrierHelpUrls: Object.fromEntries(
      Object.entries(CARRIER_HELP_URLS).map(([name, url]) => [name, setting(name, url)]),
    ) as Record<CarrierHelpPage, string>,
  }
}
