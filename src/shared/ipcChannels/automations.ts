import { asGiven, call } from './define.ts'

interface AutomationTestRun {
  mode: 'sandbox' | 'real'
  formId: string
  contact: { name: string; email: string | null; phone: string | null }
}

interface TestRunAnswer {
  run_id: string
  status: string
  mode: string
  steps: unknown[]
}

interface JourneySettings {
  enabled: boolean
  booking_form_id: string | null
  reply_subject: string
  reply_body: string
  assignee_sub: string | null
}

type JourneyRefusal = { ok: false; error: string; code?: string; field?: string }
type JourneyDraft = Partial<Pick<JourneySettings, 'reply_subject' | 'reply_body'>> & { booking_form_id?: string }

export const formsAutomations = {
  list: call('FORMS_AUTOMATIONS_LIST'),
  capabilities: call('FORMS_AUTOMATIONS_CAPABILITIES').gives<{ sms: boolean }>(),
  forms: call('FORMS_AUTOMATIONS_FORMS'),
  get: call('FORMS_AUTOMATIONS_GET', (flowId: string) => ({ flowId })),
  save: call('FORMS_AUTOMATIONS_SAVE', (flowId: string, input: { name: string; enabled: boolean; spec: unknown }) => ({
    flowId,
    input,
  })),
  setEnabled: call('FORMS_AUTOMATIONS_SET_ENABLED', (flowId: string, enabled: boolean) => ({
    flowId,
    enabled,
  })).gives<void>(),
  remove: call('FORMS_AUTOMATIONS_REMOVE', (flowId: string) => ({ flowId })).gives<void>(),
  runs: call('FORMS_AUTOMATIONS_RUNS', (flowId: string) => ({ flowId })).gives<{
    available: boolean
    runs: unknown[]
  }>(),
  testRun: call('FORMS_AUTOMATIONS_TEST_RUN', (flowId: string, input: AutomationTestRun) => ({
    flowId,
    input,
  })).gives<TestRunAnswer>(),
  webhookSecret: call('FORMS_AUTOMATIONS_WEBHOOK_SECRET', (flowId: string) => ({ flowId })).gives<string | null>(),
  rotateWebhookSecret: call('FORMS_AUTOMATIONS_ROTATE_WEBHOOK_SECRET', (flowId: string) => ({
    flowId,
  })).gives<string>(),
}

export const clientJourney = {
  getSettings: call('CLIENT_JOURNEY_GET_SETTINGS').gives<JourneySettings | null>(),
  saveSettings: call('CLIENT_JOURNEY_SAVE_SETTINGS', asGiven<JourneySettings>).gives<
    { ok: true; settings: JourneySettings } | JourneyRefusal
  >(),
  sendTest: call('CLIENT_JOURNEY_SEND_TEST', (draft?: JourneyDraft) => draft).gives<
    { ok: true; to: string } | JourneyRefusal
  >(),
  listWaiting: call('CLIENT_JOURNEY_LIST_WAITING').gives<{ available: boolean; items: unknown[] }>(),
  markDone: call('CLIENT_JOURNEY_MARK_DONE', (journeyId: string) => ({ journeyId })).gives<
    { ok: true } | JourneyRefusal
  >(),
}
