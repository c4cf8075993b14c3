/** Replaces the selection with the reply, set off by spaces where needed. The caret goes right after the reply. */
export function insertQuickReply(text: string, reply: string, start = text.length, end = start) {
  const [before, after] = [text.slice(0, start), text.slice(end)]
  const head = `${before}${/\S/.test(before.slice(-1)) ? ' ' : ''}${reply}`
  return { text: `${head}${/^\S/.test(after) ? ' ' : ''}${after}`, caret: head.length }
}
