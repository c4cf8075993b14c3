/** Reports the tests that passed only when tried again, each with its first error: a race to look into. */
export default class RetriedTests {
  retried = []

  onTestCaseResult(test) {
    if (test.diagnostic()?.flaky) this.retried.push(test)
  }

  onTestRunEnd() {
    for (const test of this.retried) {
      const [error] = test.result().errors ?? []
      console.log(`\nPassed only when tried again: ${test.module.relativeModuleId} > ${test.fullName}`)
      console.log(error?.stack ?? error?.message ?? 'The first error is unknown.')
    }
  }
}
