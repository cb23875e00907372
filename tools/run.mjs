// The start of every npm script. It is plain JavaScript without packages, so that it runs on a fresh clone: it
// installs what is missing, then starts the command's own file.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';

const [command, ...args] = process.argv.slice(2);

function run(program, programArgs) {
  const { status, error } = spawnSync(program, programArgs, { stdio: 'inherit' });
  if (error) console.error(`${program}: ${error.message}`);
  return status ?? 1;
}

// A copy of the lock file at the last installation. Its text is compared and not its time, as a change of branches
// touches the lock file too.
const installed = 'node_modules/.installed-lock.json';
const wanted = readFileSync('package-lock.json', 'utf8');
if (!existsSync(installed) || readFileSync(installed, 'utf8') !== wanted) {
  console.log('Installing packages …');
  if (run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel', 'error']) !== 0) process.exit(1);
  writeFileSync(installed, wanted);
}
process.exit(run(process.execPath, ['--import', 'tsx', `tools/${command}.ts`, ...args]));
