/** Works out a new answer only when asked something else than the last time: a list asks the same for each of its rows. */
export function rememberLast<Asked extends unknown[], Answer>(
  answer: (...asked: Asked) => Answer,
): (...asked: Asked) => Answer {
  let last: { asked: Asked; answer: Answer } | null = null
  return (...asked) => {
    if (!last?.asked.every((one, index) => Object.is(one, asked[index]))) last = { asked, answer: answer(...asked) }
    return last.answer
  }
}
