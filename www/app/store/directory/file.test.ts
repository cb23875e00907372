import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { convertBase64StringToBinary } from '../../core/text/bytes.ts';
import { DirectoryDownloader, DirectoryFailure } from './file.ts';

const { decrypt, unzip } = DirectoryDownloader;

/** A key and a file as a server has sent them. */
const key = 'BwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcHBwc=';
const file = convertBase64StringToBinary(
  'DwfSWL3xNkyjRDlgXStUmGAJTz9UJUbKlyFamSG1QZ9xzqAm8XmbmA3Q0BL5P0a3lBXr7N8m+RTLBcRtjHvMsF/UaABsov6KyrVnsmHUC5jx' +
    '1uA0m0104n8zcybP0VBqytNeK5iCIcoUY3+1Xzo8Sp6rp1WX1l66dbTkcBAix5K1cnb7U6o7stH0IT0jAtSB44cLKFS7YGnn/ovCu9qGoQ==',
);

test('the encrypted file holds the contacts', () => {
  expect(unzip(decrypt(file, key))).toEqual([{ id: 'x1', firstName: 'Ada' }]);
});

const codeOf = (work: () => unknown): number | undefined => {
  try {
    work();
    return undefined;
  } catch (error) {
    return (error as DirectoryFailure).code;
  }
};

test.each([
  ['another key', () => decrypt(file, key.replaceAll('B', 'C')), 7],
  ['no key at all', () => decrypt(file, 'é'), 7],
  ['no archive', () => unzip(strToU8('<html>')), 8],
  ['an archive of something else', () => unzip(zipSync({ 'Contacts.json': strToU8('[]') })), 8],
  ['a text that is no JSON', () => unzip(zipSync({ 'contacts.json': strToU8('<html>') })), 8],
])('%s is told apart', (_name, work, code) => {
  expect(codeOf(work)).toBe(code);
});
