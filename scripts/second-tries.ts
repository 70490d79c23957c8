import { appendFileSync } from 'node:fs'
import type { Reporter, TestCase } from 'vitest/node'

/** Notes which tests failed first and then passed: most are a race, and not always the test's own. */
export default class SecondTries implements Reporter {
  onTestCaseResult(test: TestCase) {
    if (test.diagnostic()?.flaky)
      appendFileSync(process.env.VELMO_SECOND_TRIES!, `${test.module.relativeModuleId} > ${test.fullName}\n`)
  }
}
