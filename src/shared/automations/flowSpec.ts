/*
 * Describes a stored flow twice, as types for the code and as a zod schema that checks a flow at
 * run time. The node part of the schema is built from STEP_RULES, so a step type added there is
 * accepted here too. Edges refer to nodes by id, but the schema doesn't compare the two;
 * saveBlocker does that afterwards.
 */
import { z } from 'zod'

import { STEP_RULES, type StepData } from './stepTypes.ts'

// A form automation as the service stores it: a graph of one trigger and the steps that follow it.

export const TRIGGER_TYPE = 'trigger.form_submitted'

export interface FlowNode {
  id: string
  type: string
  position: { x: number; y: number }
  data: StepData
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

/**
 * Counts characters without trimming, so a single space passes.
 */
const filled = z.string().min(1)

const nodeOf = (type: string, data: z.ZodRawShape) =>
  z.object({
    id: filled,
    type: z.literal(type),
    position: z.object({ x: z.number(), y: z.number() }),
    data: z.object(data),
  })

/**
 * The type picks the one shape a node is checked against, and a type without a shape is refused.
 */
const nodeSchema = z.discriminatedUnion('type', [
  nodeOf(TRIGGER_TYPE, { form_id: z.string().optional() }),
  ...Object.entries(STEP_RULES).map(([type, { schema }]) => nodeOf(type, schema)),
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
