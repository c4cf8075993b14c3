import { describeCondition } from '#renderer/formspec/answers/describeConditions.ts'
import { elementTitle } from '#renderer/formspec/edit/elementTitle.ts'
import { readRules } from '#renderer/formspec/edit/visibilityRules.ts'
import { isChoice, isQuestion } from '#shared/formspec/elementTypes.ts'
import type { FormElement, FormSpec } from '#shared/formspec/formSpec.ts'

/** "If “Yes”, ask “Which one?”" */
export function followUpText(spec: FormSpec, question: FormElement, followUp: FormElement): string {
  const { logic, rules } = readRules(followUp.visibility)
  const own = rules.filter(({ field }) => field === question.id)
  const title = `“${elementTitle(followUp)}”`
  const [rule] = own
  if (rules.length === 1 && rule && isChoice(question) && (rule.op === 'equals' || rule.op === 'in')) {
    const names = [rule.value ?? []].flat().map((value) => {
      const option = question.options.find((one) => one.value === String(value))
      return `“${option?.label || value}”`
    })
    if (names.length > 0) return `If ${names.join(' or ')}, ${isQuestion(followUp) ? 'ask' : 'show'} ${title}`
  }
  const words = own.map((one) => describeCondition(spec, one)).join(logic === 'OR' ? ' or ' : ' and ')
  const others = logic === 'OR' ? ', or another condition' : ', with other conditions'
  return `${title} shows when ${words}${rules.length > own.length ? others : ''}`
}
