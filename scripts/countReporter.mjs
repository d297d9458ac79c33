/** Closes a run with one plain line, which any tool can read. */
export default class CountReporter {
  onTestRunEnd(modules, unhandledErrors) {
    const tests = modules.flatMap((module) => [...module.children.allTests()]);
    const count = (state) => tests.filter((test) => test.result().state === state).length;
    const broken = modules.filter(
      (module) => module.state() === 'failed' && module.errors().length > 0,
    ).length;
    console.log(`\n${count('passed')} passed, ${count('failed') + broken + unhandledErrors.length} failed`);
  }
}
