/** What differs between builds. The main process and the screens resolve it by the same rules. */
export interface KivoConfig {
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
  updatesUrl: string
  templatesUrl: string
  /** Under which computers register; the line-only build is "kivo_line". */
  appId: string
  practiceScope: boolean
  /** Only the screens' prompts for a 911 location; emergency calls never depend on it. */
  emergencyCalling: boolean
  cspMode: 'enforce' | 'report-only'

  supportEmail: string
  helpUrl: string
  siteUrl: string
  /** Public files of practices: logos, portraits, pictures in chats. */
  storageUrl: string
  /** The pictures of the e-mail library. */
  picturesUrl: string
  /** Hold music, as MP3 files. */
  tunesUrl: string
  /** Where calls get their sound from: the telephony provider's WebRTC socket. */
  rtcSocketUrl: string
  /** Ends the ids of appointments in calendar files. */
  icsUidDomain: string
}

export type KivoEnvironment = 'production' | 'staging'

/** Named values, fixed when the application is built; a launch may name others, so that one bundle plays every build. */
export type BuildSettings = Readonly<Record<string, string | undefined>>

const SETTING = /^BUILD_KIVO_/

/** Of an environment, only what is a build setting. */
export function buildSettingsIn(environment: BuildSettings): BuildSettings {
  return Object.fromEntries(Object.entries(environment).filter(([name]) => SETTING.test(name)))
}

export function resolveKivoConfig(settings: BuildSettings): KivoConfig {
  const setting = (name: string, otherwise: string) => settings[`BUILD_KIVO_${name}`]?.trim() || otherwise

  const authPortalUrl = setting('AUTH_URL', 'https://sign-in.kivo.example/')
  const storageUrl = setting('STORAGE_URL', 'https://storage.kivo.example')
  const appId = setting('APP_ID', 'kivo')

  return {
    environment: settings['BUILD_KIVO_ENV'] === 'staging' ? 'staging' : 'production',
    appName: setting('APP_NAME', 'Kivo'),
    apiUrl: setting('API_URL', 'https://api.kivo.example'),
    brokerUrl: setting('BROKER_URL', 'https://broker.kivo.example'),
    signalUrl: setting('SIGNAL_URL', 'wss://signal.kivo.example/ws'),
    authPortalUrl,
    passwordResetUrl: `${authPortalUrl.replace(/\/?$/, '/')}setup/forgot`,
    emailDomain: setting('EMAIL_DOMAIN', 'mail.kivo.example'),
    formsUrl: setting('FORMS_URL', 'https://forms.kivo.example'),
    firebaseApiKey: setting('FIREBASE_API_KEY', ''),
    updatesUrl: setting('UPDATES_URL', 'https://storage.kivo.example/kivo-updates'),
    templatesUrl: setting('TEMPLATES_URL', 'https://storage.kivo.example/kivo-form-templates'),
    appId,
    practiceScope: appId === 'kivo',
    emergencyCalling: settings['BUILD_KIVO_EMERGENCY_CALLING'] !== '0',
    cspMode: setting('CSP_MODE', '') === 'report-only' ? 'report-only' : 'enforce',

    supportEmail: setting('SUPPORT_EMAIL', 'support@kivo.example'),
    helpUrl: setting('HELP_URL', 'https://help.kivo.example'),
    siteUrl: setting('SITE_URL', 'https://kivo.example'),
    storageUrl,
    picturesUrl: setting('PICTURES_URL', storageUrl),
    tunesUrl: setting('TUNES_URL', 'https://storage.kivo.example/kivo-hold-music'),
    rtcSocketUrl: setting('RTC_SOCKET_URL', 'wss://rtc.kivo.example'),
    icsUidDomain: setting('ICS_UID_DOMAIN', 'kivo.example'),
  }
}
