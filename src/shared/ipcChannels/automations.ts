import type {
  AutomationDetail,
  AutomationRuns,
  AutomationSave,
  AutomationSummary,
  AutomationTest,
  TestRunResult,
  WebhookSecretInfo,
} from '#shared/automations/automation.ts'
import type {
  JourneyDraft,
  JourneyRefusal,
  JourneySaved,
  JourneySettings,
  JourneyTest,
  JourneyTested,
  JourneyWaiting,
} from '#shared/automations/clientJourney.ts'
import type { PacketFormOption } from '#shared/forms/packets.ts'

import { asGiven, call } from './define.ts'

const flow = (flowId: string) => ({ flowId })

export const formsAutomations = {
  list: call('FORMS_AUTOMATIONS_LIST').gives<AutomationSummary[]>(),
  capabilities: call('FORMS_AUTOMATIONS_CAPABILITIES').gives<{ sms: boolean | null }>(),
  forms: call('FORMS_AUTOMATIONS_FORMS').gives<PacketFormOption[]>(),
  get: call('FORMS_AUTOMATIONS_GET', flow).gives<AutomationDetail | null>(),
  save: call('FORMS_AUTOMATIONS_SAVE', (flowId: string, input: AutomationSave) => ({
    flowId,
    input,
  })).gives<AutomationDetail>(),
  setEnabled: call('FORMS_AUTOMATIONS_SET_ENABLED', (flowId: string, enabled: boolean) => ({
    flowId,
    enabled,
  })).gives<void>(),
  remove: call('FORMS_AUTOMATIONS_REMOVE', flow).gives<void>(),
  runs: call('FORMS_AUTOMATIONS_RUNS', flow).gives<AutomationRuns>(),
  testRun: call('FORMS_AUTOMATIONS_TEST_RUN', (flowId: string, input: AutomationTest) => ({
    flowId,
    input,
  })).gives<TestRunResult>(),
  webhookSecret: call('FORMS_AUTOMATIONS_WEBHOOK_SECRET', flow).gives<WebhookSecretInfo | null>(),
  rotateWebhookSecret: call('FORMS_AUTOMATIONS_ROTATE_WEBHOOK_SECRET', flow).gives<WebhookSecretInfo>(),
}

export const clientJourney = {
  getSettings: call('CLIENT_JOURNEY_GET_SETTINGS').gives<JourneySettings | null>(),
  saveSettings: call('CLIENT_JOURNEY_SAVE_SETTINGS', asGiven<JourneyDraft>).gives<JourneySaved>(),
  sendTest: call('CLIENT_JOURNEY_SEND_TEST', (draft?: JourneyTest) => draft).gives<JourneyTested>(),
  listWaiting: call('CLIENT_JOURNEY_LIST_WAITING').gives<JourneyWaiting>(),
  markDone: call('CLIENT_JOURNEY_MARK_DONE', (journeyId: string) => ({ journeyId })).gives<
    { ok: true } | JourneyRefusal
  >(),
}
