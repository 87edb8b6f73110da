// Documents of every kind as the bson package of npm writes them: `node documents.js >documents.txt`.
// With a file of such lines it checks that it reads each text as the document beside it.
const bson = require('bson');
const fs = require('fs');
const {EJSON} = bson;

const hex = (document) => Buffer.from(bson.serialize(document)).toString('hex');

const values = {
  double: new bson.Double(1.5),
  tiny: new bson.Double(5e-324),
  huge: new bson.Double(1.7976931348623157e308),
  negativeZero: new bson.Double(-0.0),
  infinity: new bson.Double(-Infinity),
  nan: new bson.Double(NaN),
  string: 'a"\\/\n\u0001\u0000é\u{1F600}',
  empty: '',
  object: {b: {'': null}},
  array: [true, [null], {}],
  binary: new bson.Binary(Buffer.from([1, 2, 255]), 0),
  uuid: new bson.UUID('00112233-4455-6677-8899-aabbccddeeff'),
  userBinary: new bson.Binary(Buffer.from([]), 0x80),
  objectId: new bson.ObjectId('000102030405060708090a0b'),
  date: new Date(1706704496789),
  dateBefore1970: new Date(-1500),
  dateFar: new Date(8640000000000000),
  regex: new bson.BSONRegExp('^a/b"', 'im'),
  code: new bson.Code('f("x")'),
  scopeCode: new bson.Code('f', {b: new bson.Int32(1), c: {}}),
  emptyScope: new bson.Code('f', {}),
  int32: new bson.Int32(-2147483648),
  timestamp: new bson.Timestamp({t: 4294967295, i: 2}),
  int64: bson.Long.fromString('9223372036854775807'),
  decimal: bson.Decimal128.fromString('-0.25'),
  decimalDigits: bson.Decimal128.fromString('1234567890123456789012345678901234'),
  decimalSmall: bson.Decimal128.fromString('1E-6176'),
  decimalLarge: bson.Decimal128.fromString('9.999999999999999999999999999999999E+6144'),
  decimalZero: bson.Decimal128.fromString('-0E+3'),
  decimalInfinity: bson.Decimal128.fromString('-Infinity'),
  decimalNaN: bson.Decimal128.fromString('NaN'),
  minKey: new bson.MinKey(),
  maxKey: new bson.MaxKey(),
  reference: new bson.DBRef('c', new bson.ObjectId('000102030405060708090a0b')),
};

function write() {
  console.log('# One document in each line: as BSON, and as canonical extended JSON.');
  for (const [name, value] of Object.entries(values)) {
    const document = {[name]: value};
    console.log(hex(document) + ' ' + EJSON.stringify(document, {relaxed: false}));
  }
}

function check(file) {
  for (const line of fs.readFileSync(file, 'utf8').trimEnd().split('\n')) {
    const blank = line.indexOf(' ');
    const text = line.substring(blank + 1);
    const read = hex(EJSON.parse(text, {relaxed: false}));
    if (read !== line.substring(0, blank)) throw new Error(`${text} is read as ${read}`);
  }
}

process.argv.length > 2 ? check(process.argv[2]) : write();
