/*
 * Turns operations on form automations into requests to the service's `/flows` paths, and the
 * answers into typed records or thrown errors. Apart from `capabilities`, the methods wait for a
 * session first, so without one they send nothing. Most answers then go through `bodyOrThrow` with
 * a tag that names the failed operation. Nothing is kept between calls. When an answer is lost,
 * `setEnabled` and `remove` read the flow again to learn whether the change was made.
 */
import { bodyOrThrow } from '#main/core/api/bodyOrThrow.ts'
import { idInPath } from '#main/core/api/paths.ts'
import { dataOf, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type {
  AutomationDetail,
  AutomationRuns,
  AutomationSave,
  AutomationSummary,
  AutomationTest,
  TestRunResult,
  WebhookSecretInfo,
} from '#shared/automations/automation.ts'
import { saveBlocker } from '#shared/automations/flowProblems.ts'
import { cleanSpec, triggerFormId } from '#shared/automations/flowSteps.ts'
import { apiErrorText } from '#shared/values/apiErrorText.ts'
import { errorCodeIn, errorIn, isRecordObject, listOf, recordOf, textOf, textOr } from '#shared/values/read.ts'

import { detailFrom, runsFrom, secretFrom, summaryFrom, testResultFrom } from './automationRecords.ts'

const MAX_RUNS = 10
const LONGEST_TARGET = 120

export interface FormsAutomationsDeps {
  request: ApiRequest
  /** Rejects without a session. */
  requireSession: () => Promise<{ practiceId: string }>
}

const pathOf = (flowId: string, rest = '') => `/flows/${idInPath(flowId)}${rest}`

/** A 404 with this code says that the flow is gone; one without it, that the server is older than the path. */
const isGone = ({ status, data }: ServiceAnswer) => status === 404 && errorCodeIn(data) === 'NOT_FOUND'
const isMissingPath = (answer: ServiceAnswer) => answer.status === 404 && !isGone(answer)

/** Carries the step and the field that the service refused, for the screens to mark. */
function saveTag(answer: ServiceAnswer): string {
  const { node_id, field } = recordOf(errorIn(answer.data).details)
  // Both values come from the service and are joined with colons, so a colon inside one must not
  // survive: `email:to` becomes `emailto`.
  const [node, name] = [node_id, field].map((part) =>
    textOf(part)
      .replace(/[^\w.-]/g, '')
      .slice(0, LONGEST_TARGET),
  )
  // With just one of the two, the other's place stays empty, as in `automation_save_failed:n1:`,
  // so the positions hold.
  return node || name ? `automation_save_failed:${node}:${name}` : 'automation_save_failed'
}

export function createFormsAutomations({ request, requireSession }: FormsAutomationsDeps) {
  async function signedIn(path: string, call?: Parameters<ApiRequest>[1]): Promise<ServiceAnswer> {
    await requireSession()
    return request(path, call)
  }

  /** Whether the service can run steps that text. Null while nobody can tell. */
  async function capabilities(): Promise<{ sms: boolean | null }> {
    const answer = await request('/capabilities').catch(() => null)
    // A thrown request or any other outcome leaves the answer open, so `sms` is null and not
    // false.
    if (answer?.outcome !== 'done' && answer?.outcome !== 'refused') return { sms: null }
    return { sms: recordOf(dataOf(answer)).flow_sms_supported === true }
  }

  async function list(): Promise<AutomationSummary[]> {
    // Newest first, with dates compared as text. A flow without a date counts as an empty string
    // and sorts last.
    return listOf(bodyOrThrow('automations_list_failed', await signedIn('/flows')))
      .flatMap(summaryFrom)
      .sort((one, other) => (other.updated_at ?? '').localeCompare(one.updated_at ?? ''))
  }

  async function get(flowId: string): Promise<AutomationDetail | null> {
    const { practiceId } = await requireSession()
    const answer = await request(pathOf(flowId), { usable: isRecordObject })
    // Any 404, coded or not, gives null, and other failures throw. `remove` needs that difference.
    return answer.status === 404 ? null : detailFrom(flowId, bodyOrThrow('automation_get_failed', answer), practiceId)
  }

  async function save(flowId: string, { name, enabled, spec: given }: AutomationSave): Promise<AutomationDetail> {
    const { practiceId } = await requireSession()
    // The ids and the name come after the spread, so they win over whatever the given spec holds.
    const spec = cleanSpec({ ...given, flow_id: flowId, practice_id: practiceId, name })
    const blocker = saveBlocker(spec)
    // Thrown before anything is sent, with the blocker itself as the error's message.
    if (blocker) throw new Error(blocker)
    const formId = triggerFormId(spec)
    const { nodes, edges } = spec
    const answer = await request(pathOf(flowId), {
      method: 'PUT',
      body: { name: spec.name, trigger_form_id: formId, graph: { nodes, edges }, enabled },
    })
    // Only the date is taken from the answer. The rest of the result is what was sent.
    const { updated_at } = recordOf(bodyOrThrow(saveTag(answer), answer))
    return {
      flow_id: flowId,
      name: spec.name,
      enabled,
      trigger_form_id: formId,
      spec,
      branched: false,
      updated_at: textOr(updated_at, null),
    }
  }

  async function setEnabled(flowId: string, enabled: boolean): Promise<void> {
    const answer = await signedIn(pathOf(flowId, '/enable'), { method: 'POST', body: { enabled } })
    const stored = answer.outcome === 'unknown' ? await get(flowId).catch(() => null) : null
    // After a lost answer, a stored state equal to the wanted one counts as success. In all other
    // cases `stored` is null or differs, and `bodyOrThrow` judges the original answer.
    if (stored?.enabled !== enabled) bodyOrThrow('automation_enable_failed', answer)
  }

  async function remove(flowId: string): Promise<void> {
    const answer = await signedIn(pathOf(flowId), { method: 'DELETE' })
    // A flow that is already gone counts as removed, so deleting twice does no harm.
    if (isGone(answer)) return
    if (isMissingPath(answer)) {
      // A server without the delete path can still unpublish. If that fails too, this throws
      // first, so the message below says "Turned off" only when it is true.
      bodyOrThrow('automation_delete_failed', await request(pathOf(flowId, '/unpublish'), { method: 'POST', body: {} }))
      const error = { code: 'DELETE_UNSUPPORTED', message: 'Turned off. This server can’t delete automations yet.' }
      // Thrown even though unpublishing worked, because the flow still exists and the caller must
      // not drop it as deleted.
      throw new Error(apiErrorText('automation_delete_failed', 501, { error }))
    }
    // Only null, a 404 on reading, proves the deletion. A failed read becomes 'unread', which
    // isn't null, so the lost answer goes on to `bodyOrThrow`.
    const isThere = answer.outcome !== 'unknown' || (await get(flowId).catch(() => 'unread')) !== null
    if (isThere) bodyOrThrow('automation_delete_failed', answer)
  }

  async function runs(flowId: string): Promise<AutomationRuns> {
    const answer = await signedIn(pathOf(flowId, `/runs?limit=${MAX_RUNS}`))
    // Only a 404 without the code means that runs aren't offered. For a flow that is gone, the
    // answer goes to `bodyOrThrow`.
    if (isMissingPath(answer)) return { available: false, runs: [] }
    return runsFrom(bodyOrThrow('automation_runs_failed', answer))
  }

  async function testRun(flowId: string, { mode, formId, contact }: AutomationTest): Promise<TestRunResult> {
    const { name, email, phone } = contact
    // An empty email or phone is left out rather than sent as an empty string.
    const person = { name, ...(email && { email }), ...(phone && { phone }) }
    const answer = await signedIn(pathOf(flowId, '/test-run'), {
      method: 'POST',
      body: { mode, form_id: formId, payload: person, safe_contact: person },
      usable: isRecordObject,
    })
    return testResultFrom(bodyOrThrow('automation_test_failed', answer))
  }

  async function webhookSecret(flowId: string): Promise<WebhookSecretInfo | null> {
    const answer = await signedIn(pathOf(flowId, '/webhook-secret'))
    return answer.status === 404 ? null : secretFrom(bodyOrThrow('automation_secret_failed', answer))
  }

  /** The old secret stops working at once. */
  async function rotateWebhookSecret(flowId: string): Promise<WebhookSecretInfo> {
    const answer = await signedIn(pathOf(flowId, '/webhook-secret/rotate'), { method: 'POST', body: {} })
    // Success is judged by whether a secret can be read, not by the status: an answer without one
    // throws.
    const made = secretFrom(dataOf(answer))
    if (made) return made
    throw new Error(apiErrorText('automation_secret_rotate_failed', answer.status, answer.data))
  }

  return { capabilities, list, get, save, setEnabled, remove, runs, testRun, webhookSecret, rotateWebhookSecret }
}
