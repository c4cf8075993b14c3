/*
 * Holds the wording of the help page, the support actions and the sign-in help, with no logic
 * beyond building the strings. The values are worked out once, when the module loads, from
 * kivoConfig and the placeholder in supportMail.ts. Taking the placeholder from there keeps the
 * instructions equal to the marker that stands in the mail template.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'

import { DIAGNOSTICS_PLACEHOLDER } from './supportMail.ts'

/**
 * The host name comes from new URL, which throws on a malformed siteUrl, so a bad value there
 * would fail the import of this module.
 */
export const HELP_COPY = {
  title: 'Help',
  sub: 'Answers, and a person when you need one.',
  answers: 'Get answers',
  answersSub: `Guides for setting up lines, texting${kivoConfig.practiceScope ? ', forms' : ''} and your team.`,
  articles: 'Help articles',
  articlesSub: `On ${new URL(kivoConfig.siteUrl).hostname}`,
  open: 'Open',
  shortcuts: 'Keyboard shortcuts',
  shortcutsSub: 'Search, call, and move around faster',
  view: 'View',
  contact: 'Contact support',
  contactSub: 'Email a person at Kivo.',
  included: 'What diagnostics include',
  emergency: 'In an emergency',
}

/**
 * A promise to the person about the report that readDiagnostics builds; change the two together.
 */
export const DIAGNOSTICS_INCLUDE =
  'App version and update channel, system, device and practice ID, sign-in and session, sync and live updates, how each line rings this computer (line IDs only), whether a 911 address is set, inbox key version, and the last error codes. Never names, phone numbers, messages, form answers or passwords.'

export const SUPPORT_COPY = {
  email: 'Email support',
  write: 'Write email',
  copyDiagnostics: 'Copy diagnostics',
  copyDiagnosticsSub: 'App and connection details that help us find the problem. Paste it into your email.',
  copy: 'Copy',
  copied: 'Copied',
  onClipboard: 'Copied to your clipboard:',
  opens: `Your email app opens with a short message to support. Copy diagnostics, then paste it where the email says ${DIAGNOSTICS_PLACEHOLDER}.`,
  noClients:
    'No client names, phone numbers, messages or form answers are included. Please don’t add them to your email either.',
  didNotOpen: 'Email app didn’t open? Write to ',
  copyFailed: 'Couldn’t copy. Try again.',
  addressFailed: 'Couldn’t copy. Select the address instead.',
  writeFailed: `Couldn’t open your email app. Write to ${kivoConfig.supportEmail}.`,
}

export const SIGN_IN_HELP_COPY = {
  link: 'Need help?',
  title: 'Need help signing in?',
  text: 'Email us and a person at Kivo will help. Copy diagnostics and paste it into your email: it holds only the app version, system, device ID, environment and error codes.',
}
