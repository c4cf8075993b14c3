import { z } from 'zod'

// A form automation as the service stores it: a graph of one trigger and the steps that follow it.

export const TRIGGER_TYPE = 'trigger.form_submitted'

/** The statuses that a "Set status" step can give the submission. */
export const STATUSES = ['new', 'open', 'contacted', 'closed', 'spam'] as const

export interface FlowNode {
  id: string
  type: string
  position: { x: number; y: number }
  /** Depends on the type. Unknown fields stay as they are. */
  data: Record<string, unknown>
}

export interface FlowEdge {
  id: string
  source: string
  target: string
  sourceHandle?: string | undefined
  targetHandle?: string | undefined
}

export interface FlowSpec {
  schema_version: 1
  flow_id: string
  practice_id: string
  name: string
  status: 'draft' | 'active' | 'paused'
  created_at: number
  updated_at: number
  nodes: FlowNode[]
  edges: FlowEdge[]
}

/** Also the schema's rule, so that an address that the screens accept can always be saved. */
export const validEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim())

const filled = z.string().min(1)
const emailAddress = z.string().refine((text) => validEmail(text))
const contactField = z.enum(['name', 'first_name', 'last_name', 'display_name', 'email', 'phone'])

const node = <const Type extends string, Data extends z.ZodRawShape>(type: Type, data: Data) =>
  z.object({
    id: filled,
    type: z.literal(type),
    position: z.object({ x: z.number(), y: z.number() }),
    data: z.object(data),
  })

const nodeSchema = z.discriminatedUnion('type', [
  node(TRIGGER_TYPE, { form_id: z.string().optional() }),
  node('action.email_notify', {
    to: z.array(emailAddress),
    subject: filled,
    mode: z.enum(['no_phi', 'include_fields']),
    body_template: filled,
    requested_fields: z.array(contactField).optional(),
  }),
  node('action.email_autoreply', {
    from_name: z.string().optional(),
    subject: filled,
    body_template: filled,
    reply_to: emailAddress.optional(),
  }),
  node('action.update_status', { status: z.enum(STATUSES) }),
  node('action.tag', { tag: filled }),
  node('action.webhook_notify', { url: z.string().refine((url) => URL.canParse(url)) }),
  node('action.sms', { to_field_id: z.string().optional(), body_template: filled }),
  // 30 days at most.
  node('action.delay', { delay_minutes: z.number().min(1).max(43_200) }),
  node('action.route', {
    rules: z.array(z.object({ field_id: filled, op: filled, value: z.string().optional() })).optional(),
  }),
  node('action.create_prospect', {
    source: z.literal('form_submission'),
    mapping: z
      .object({ name_field_id: z.string(), email_field_id: z.string(), phone_field_id: z.string() })
      .partial()
      .optional(),
    default_status: z.enum(['new', 'open', 'contacted', 'closed']).optional(),
  }),
])

/** The accepted copy holds only the fields named here. */
export const flowSpecSchema: z.ZodType<FlowSpec, FlowSpec> = z.object({
  schema_version: z.literal(1),
  flow_id: filled,
  practice_id: filled,
  name: filled,
  status: z.enum(['draft', 'active', 'paused']),
  created_at: z.number(),
  updated_at: z.number(),
  nodes: z.array(nodeSchema).min(1),
  edges: z.array(
    z.object({
      id: filled,
      source: filled,
      target: filled,
      sourceHandle: z.string().optional(),
      targetHandle: z.string().optional(),
    }),
  ),
})
