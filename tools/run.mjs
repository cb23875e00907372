// The door to every npm script. Plain JavaScript without packages, so that it runs on a fresh clone:
// it installs what is missing and hands over to the command's own file.
import { spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';

const [command, ...args] = process.argv.slice(2);

function run(program, programArgs) {
  const { status, error } = spawnSync(program, programArgs, { stdio: 'inherit' });
  if (error) console.error(`${program}: ${error.message}`);
  return status ?? 1;
}

const installed = 'node_modules/.package-lock.json';
if (!existsSync(installed) || statSync(installed).mtimeMs < statSync('package-lock.json').mtimeMs) {
  console.log('Installing packages …');
  if (run('npm', ['ci', '--no-audit', '--no-fund']) !== 0) process.exit(1);
}
process.exit(run(process.execPath, ['--import', 'tsx', `tools/${command}.ts`, ...args]));
