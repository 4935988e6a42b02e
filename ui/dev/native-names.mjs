// Writes the types of names that the native code knows, so that the compiler catches wrong ones.
import { readFileSync, writeFileSync } from 'node:fs';

const types = {
  CommandName: ['src/commands/commands.inc', /^\w+\((\w+)\)$/gm],
  FailureCode: ['libs/base/app_error.cpp', /^ {4}\{"(\w+)",/gm],
};
const lines = Object.entries(types).map(([type, [file, pattern]]) => {
  const code = readFileSync(new URL(`../../${file}`, import.meta.url), 'utf8');
  const names = [...code.matchAll(pattern)].map(([, name]) => `'${name}'`);
  return `export type ${type} = ${names.join(' | ')};\n`;
});
writeFileSync(new URL('../native-names.d.ts', import.meta.url), lines.join(''));
