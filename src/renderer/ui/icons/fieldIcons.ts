/*
 * Defines the icons for form fields, layout and templates, all with the same imported drawing. The
 * id becomes part of the CSS class, while the label is separate text that can change without
 * affecting it.
 */
import { pathIcon } from './pathIcon.ts'
import { undrawn } from './undrawn.ts'

export const CheckboxIcon = pathIcon('checkbox', 'Checkbox', undrawn)
export const SquareCheckIcon = pathIcon('square-check', 'Several choices', undrawn)
export const RadioIcon = pathIcon('radio', 'One choice', undrawn)
export const SelectIcon = pathIcon('select', 'Dropdown', undrawn)
export const ToggleIcon = pathIcon('toggle', 'Yes or no', undrawn)
export const InputTextIcon = pathIcon('input-text', 'Short answer', undrawn)
/**
 * "Textarea" counts as one word in the name and the id; a capital A would call for
 * "input-text-area".
 */
export const InputTextareaIcon = pathIcon('input-textarea', 'Long answer', undrawn)
export const SignatureIcon = pathIcon('signature', 'Signature', undrawn)
export const FormIcon = pathIcon('form', 'Intake form', undrawn)
export const TemplateIcon = pathIcon('template', 'Templates', undrawn)
export const PacketIcon = pathIcon('packet', 'Packet', undrawn)
export const LayoutColumnsIcon = pathIcon('layout-columns', 'Row (columns)', undrawn)
export const LayoutSectionIcon = pathIcon('layout-section', 'Section', undrawn)
export const HashIcon = pathIcon('hash', 'Number / channel', undrawn)
