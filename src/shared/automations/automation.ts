import type { FlowSpec } from './flowSpec.ts'

/** One row of the list. */
export interface AutomationSummary {
  flow_id: string
  name: string
  enabled: boolean
  trigger_form_id: string | null
  updated_at: string | null
  step_types: string[]
  /** Runs of the last seven days, if the service counts them. */
  runs_7d: number | null
  last_run_status: string | null
}

export interface AutomationDetail {
  flow_id: string
  name: string
  enabled: boolean
  trigger_form_id: string | null
  /** Always one chain, whatever is stored. */
  spec: FlowSpec
  /** What is stored has branches, which saving `spec` would destroy. */
  branched: boolean
  updated_at: string | null
}

export interface AutomationSave {
  name: string
  enabled: boolean
  spec: FlowSpec
}

export interface RunStep {
  node_id: string
  node_type: string
  /** "failed", "skipped" or, for one that ran, any other. */
  status: string
  output_summary: string | null
  error_code: string | null
}

export interface AutomationRun {
  run_id: string
  status: string
  started_at: string | null
  /** Who it was for, in the service's words. */
  contact_label: string | null
  skipped_reason: string | null
  steps: RunStep[]
}

export interface AutomationRuns {
  /** False: the service keeps no run history. */
  available: boolean
  runs: AutomationRun[]
}

/** "sandbox" sends nothing. */
export type TestMode = 'sandbox' | 'real'

export interface AutomationTest {
  mode: TestMode
  formId: string
  contact: { name: string; email: string | null; phone: string | null }
}

export interface TestRunResult {
  run_id: string
  status: string
  mode: TestMode
  steps: RunStep[]
}

/** With which the service signs what an automation sends to a web address. */
export interface WebhookSecretInfo {
  secret: string
  created_at: string | null
  signature_header: string
}
