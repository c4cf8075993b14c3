export interface PracticeTodoAction {
  kind: string
  /** The id of the member, invite, line or request that it acts on. */
  target: string | null
  label: string
}

/** Something that the practice has to settle outside the daily flow of calls and texts. */
export interface PracticeTodo {
  id: string
  kind: string
  severity: 'urgent' | 'attention' | 'info'
  audience: 'personal' | 'practice'
  title: string
  detail: string
  compact: { title: string; detail: string; label: string | null }
  action: PracticeTodoAction | null
  secondary: PracticeTodoAction | null
  created_at: string | null
  data: Record<string, unknown>
}

export type PracticeTodosResult =
  | { available: false }
  | {
      available: true
      items: PracticeTodo[]
      counts: { practice: number; personal: number; total: number; urgent: number }
      generated_at: string | null
    }

export type TwoStepReminderResult =
  | { ok: true; sent_at: string | null; next_allowed_at: string | null }
  | { ok: false; code: 'rate_limited' | 'failed'; message: string; next_allowed_at: string | null }
