import type {
  BuiltinChange,
  BuiltinKey,
  BuiltinSaved,
  BuiltinsAnswer,
  BuiltinTested,
} from '#shared/email/emailAutomations.ts'
import type {
  CheckAnswer,
  ClaimAnswer,
  ConnectInput,
  ConnectUrlAnswer,
  OpenConnectAnswer,
  SendStepsAnswer,
  SendStepsInput,
} from '#shared/email/emailDomains.ts'
import type { EmailImage } from '#shared/email/emailImages.ts'
import type {
  ReaderChange,
  ReadersChanged,
  SenderChange,
  SendersAnswer,
  SenderSaved,
  TeamSwitch,
  TeamSwitched,
} from '#shared/email/emailSenders.ts'
import type {
  EmailSettingsAnswer,
  EmailSetupAnswer,
  EmailSetupInput,
  EmailTermsAnswer,
  EmailTermsVersions,
  EmailUsageAnswer,
} from '#shared/email/emailSettings.ts'
import type {
  EmailDraft,
  EmailPreview,
  EmailPreviewRequest,
  EmailTemplate,
  EmailTestResult,
  SecurePreviewRequest,
  TemplateInput,
  TemplateList,
  TemplateWriteResult,
} from '#shared/email/emailTemplates.ts'
import type { PictureFile } from '#shared/files/pictureFile.ts'

import { asGiven, call } from './define.ts'

export const emailSetup = {
  terms: call('EMAIL_TERMS').gives<EmailTermsAnswer>(),
  acceptTerms: call('EMAIL_TERMS_ACCEPT', asGiven<EmailTermsVersions>).gives<EmailTermsAnswer>(),
  setup: call('EMAIL_SETUP', asGiven<EmailSetupInput>).gives<EmailSetupAnswer>(),
}

export const emailSettings = {
  get: call('EMAIL_SETTINGS').gives<EmailSettingsAnswer>(),
  usage: call('EMAIL_USAGE').gives<EmailUsageAnswer>(),
}

export const emailSenders = {
  list: call('EMAIL_SENDERS_LIST').gives<SendersAnswer>(),
  save: call('EMAIL_SENDERS_SAVE', asGiven<SenderChange>).gives<SenderSaved>(),
  readers: call('EMAIL_SENDERS_READERS', asGiven<ReaderChange>).gives<ReadersChanged>(),
  saveSettings: call('EMAIL_SETTINGS_SAVE', asGiven<TeamSwitch>).gives<TeamSwitched>(),
  unbridged: {
    openAddress: call('EMAIL_ADDRESS_OPEN', asGiven<{ scopeKeyId: string; keyVersion: number; ciphertextB64: string }>),
  },
}

export const emailDomains = {
  claim: call('EMAIL_DOMAINS_CLAIM', asGiven<{ domain: string }>).gives<ClaimAnswer>(),
  check: call('EMAIL_DOMAINS_CHECK', asGiven<{ domain_id: string }>).gives<CheckAnswer>(),
  connectUrl: call('EMAIL_DOMAINS_CONNECT_URL', asGiven<ConnectInput>).gives<ConnectUrlAnswer>(),
  openConnect: call('EMAIL_OPEN_CONNECT', asGiven<ConnectInput>).gives<OpenConnectAnswer>(),
  sendSteps: call('EMAIL_DOMAINS_SEND_STEPS', asGiven<SendStepsInput>).gives<SendStepsAnswer>(),
  sendTest: call('EMAIL_TEST').gives<EmailTestResult>(),
}

export const emailTemplates = {
  fields: call('EMAIL_TEMPLATES_FIELDS').gives<string[]>(),
  preview: call('EMAIL_TEMPLATES_PREVIEW', ({ spec, subject, emptyFields }: EmailPreviewRequest) => ({
    spec,
    subject: subject ?? null,
    emptyFields: emptyFields ?? [],
  })).gives<EmailPreview>(),
  list: call('EMAIL_TEMPLATES_LIST').gives<TemplateList>(),
  get: call('EMAIL_TEMPLATES_GET', (id: string) => ({ id })).gives<EmailTemplate | null>(),
  save: call('EMAIL_TEMPLATES_SAVE', asGiven<TemplateInput>).gives<TemplateWriteResult>(),
  archive: call('EMAIL_TEMPLATES_ARCHIVE', (id: string, version: number) => ({
    id,
    version,
  })).gives<TemplateWriteResult>(),
  test: call('EMAIL_TEMPLATES_TEST', (id: string) => ({ id })).gives<EmailTestResult>(),
  previewSecure: call('EMAIL_TEMPLATES_PREVIEW_SECURE', ({ secure, emptyFields }: SecurePreviewRequest) => ({
    secure,
    emptyFields: emptyFields ?? [],
  })).gives<EmailPreview>(),
}

export const emailDrafts = {
  load: call('EMAIL_DRAFTS_LOAD', (key: string) => ({ key })).gives<EmailDraft | null>(),
  save: call('EMAIL_DRAFTS_SAVE', (key: string, spec: unknown, version: number) => ({
    key,
    spec,
    version,
  })).gives<void>(),
  clear: call('EMAIL_DRAFTS_CLEAR', (key: string) => ({ key })).gives<void>(),
  count: call('EMAIL_DRAFTS_COUNT').gives<number>('It returns a number and no content.'),
}

export const emailImages = {
  list: call('EMAIL_IMAGES_LIST').gives<EmailImage[]>(),
  upload: call('EMAIL_IMAGES_UPLOAD', ({ mime, dataB64 }: PictureFile) => ({ mime, dataB64 })).gives<{
    image: EmailImage
    warning: string
  }>(),
  remove: call('EMAIL_IMAGES_REMOVE', (hash: string) => ({ hash })).gives<void>(),
}

export const emailAutomations = {
  list: call('EMAIL_AUTOMATIONS_LIST').gives<BuiltinsAnswer>(),
  save: call('EMAIL_AUTOMATIONS_SAVE', asGiven<BuiltinChange>).gives<BuiltinSaved>(),
  test: call('EMAIL_AUTOMATIONS_TEST', (key: BuiltinKey) => ({ key })).gives<BuiltinTested>(),
}
